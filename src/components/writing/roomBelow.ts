import type { Ref } from 'vue'
import { computed, onMounted, onUnmounted, ref, watch } from 'vue'
import { rpx } from '@/common/rpx'
import { keyboardHeight } from '@/platform/keyboard'

export type Panel = 'faces' | 'tools'

const HEIGHTS: Record<Panel, string> = { faces: rpx('600rpx'), tools: rpx('488rpx') }

/** The room under the field: a panel has it, or the keyboard, and what is written stands still while they take turns. */
export function useRoomBelow(room: Readonly<Ref<HTMLElement | null>>) {
  const panel = ref<Panel>()
  /** A panel that closes is still seen while it goes. */
  const drawn = ref<Panel>()
  watch(panel, open => drawn.value = open ?? drawn.value)

  /** The keyboard is on its way, and takes the room that the panel had. */
  const awaited = ref(false)
  watch(keyboardHeight, (height) => {
    if (height)
      awaited.value = false
    // Some browsers push the whole app up to show the field.
    scrollTo(0, 0)
  })
  /** Others shrink the app for the keyboard, all at once: the panel has no time left. */
  const makeRoom = () => room.value!.getAnimations().forEach(move => move.finish())
  onMounted(() => addEventListener('resize', makeRoom))
  onUnmounted(() => removeEventListener('resize', makeRoom))

  function fold(forKeyboard = false) {
    awaited.value = forKeyboard
    panel.value = undefined
  }

  const height = computed(() => {
    if (keyboardHeight.value)
      return `${keyboardHeight.value}px`
    return panel.value ? HEIGHTS[panel.value] : 'var(--safe-bottom)'
  })
  const closed = computed(() => !panel.value || keyboardHeight.value > 0)

  return { panel, drawn, awaited, closed, height, fold }
}
