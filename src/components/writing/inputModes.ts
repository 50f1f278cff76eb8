import type { Ref } from 'vue'
import type { Panel } from './RoomBelow.vue'
import { nextTick, ref } from 'vue'
import { closeFirst } from '@/frame/above/closeFirst'

interface Field {
  focus: () => void
  blur: () => void
  insert: (text: string) => void
}

const DOUBLE_TAP_MS = 400

/** Whether a bar takes text or voice, and which panel is open under it. The keyboard comes and goes with that. */
export function useInputModes(field: Readonly<Ref<Field | null>>) {
  const speaks = ref(false)
  const panel = ref<Panel>()
  let sentAt = -Infinity

  /** The field may have to come back first, from behind the voice or another page. */
  async function goOnWriting() {
    speaks.value = false
    await nextTick()
    field.value?.focus()
  }

  function toggleVoice() {
    if (speaks.value)
      return goOnWriting()
    panel.value = undefined
    speaks.value = true
  }

  function toggle(which: Panel) {
    // The second tap of a double tap on "发送" isn't meant for what takes the button's place.
    if (which === 'tools' && performance.now() - sentAt < DOUBLE_TAP_MS)
      return
    if (which === 'faces')
      speaks.value = false
    const opens = panel.value !== which
    panel.value = opens ? which : undefined
    if (opens)
      field.value!.blur()
    else
      field.value!.focus()
  }

  /** A finger goes on choosing; who has a mouse has a keyboard too, and goes on typing. */
  function putFace(code: string, event: MouseEvent) {
    field.value!.insert(code)
    if ((event as PointerEvent).pointerType !== 'mouse')
      return
    field.value!.focus()
    panel.value = 'faces'
  }

  closeFirst(() => panel.value, () => panel.value = undefined, { byKey: true })

  /** To be called with each tap on "发送" */
  const noteSending = () => sentAt = performance.now()
  return { speaks, panel, goOnWriting, toggleVoice, toggle, putFace, noteSending }
}
