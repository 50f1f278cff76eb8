import type { Ref } from 'vue'
import type { InputPanel } from './PanelArea.vue'
import { nextTick, ref } from 'vue'
import { closeOnBack } from '@/frame/above/closeOnBack'

interface Field {
  focus: () => void
  blur: () => void
  insert: (text: string) => void
}

const DOUBLE_TAP_MS = 400

/**
 * Whether the input bar is in text or voice mode, and which panel is open below it; opens and closes the keyboard
 * accordingly.
 */
export function useInputModes(field: Readonly<Ref<Field | null>>) {
  const isVoiceMode = ref(false)
  const panel = ref<InputPanel>()
  let sentAt = -Infinity

  /** Switches from voice messages back to the text field, and opens the keyboard. */
  async function returnToTextField() {
    isVoiceMode.value = false
    await nextTick()
    field.value?.focus()
  }

  function toggleVoice() {
    if (isVoiceMode.value)
      return returnToTextField()
    panel.value = undefined
    isVoiceMode.value = true
  }

  function toggle(which: InputPanel) {
    // After a double tap on "发送", the second tap would open the tool panel, whose button takes that place.
    if (which === 'tools' && performance.now() - sentAt < DOUBLE_TAP_MS)
      return
    if (which === 'faces')
      isVoiceMode.value = false
    const opens = panel.value !== which
    panel.value = opens ? which : undefined
    if (opens)
      field.value!.blur()
    else
      field.value!.focus()
  }

  /**
   * Inserts an emoji and keeps the emoji panel open. With a mouse, the field also gets the focus, because there is a
   * physical keyboard to go on typing.
   */
  function insertEmoji(code: string, event: MouseEvent) {
    field.value!.insert(code)
    if ((event as PointerEvent).pointerType !== 'mouse')
      return
    field.value!.focus()
    panel.value = 'faces'
  }

  closeOnBack(() => panel.value, () => panel.value = undefined, { ignoreTitleArrow: true })

  /** Remembers when "发送" was tapped, so that a double tap doesn't open the tool panel. */
  const rememberSendTap = () => sentAt = performance.now()
  return { isVoiceMode, panel, returnToTextField, toggleVoice, toggle, insertEmoji, rememberSendTap }
}
