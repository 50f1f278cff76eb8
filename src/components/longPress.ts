import type { Directive } from 'vue'

/** Returns false if there's nothing to do on a long press; the touch then counts as a tap. */
type LongPressHandler = (event: MouseEvent) => boolean | void

const LONG_PRESS_MS = 400
/** If the finger moves further than this, the user is scrolling and it isn't a long press. */
const MAX_MOVEMENT_PX = 10

/** Suppresses the click event of the current touch, which would hit whatever has opened under the finger. */
export function suppressNextClick(): void {
  const swallow = (click: Event) => {
    click.stopPropagation()
    click.preventDefault()
  }
  addEventListener('click', swallow, { capture: true, once: true })
  addEventListener('pointerdown', () => removeEventListener('click', swallow, { capture: true }), { capture: true, once: true })
}

const handlers = new WeakMap<HTMLElement, LongPressHandler | undefined>()

function listenForLongPress(element: HTMLElement): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let from = { x: 0, y: 0 }
  let held = false

  const cancel = () => clearTimeout(timer)
  const runHandler = (event: MouseEvent) => {
    cancel()
    if (held || !element.isConnected)
      return
    held = handlers.get(element)?.(event) !== false
  }

  /** Runs the handler on a long press, and suppresses the click that would follow when the finger is lifted. */
  const onHeld = (event: MouseEvent) => {
    runHandler(event)
    if (held)
      suppressNextClick()
  }

  element.addEventListener('pointerdown', (event) => {
    cancel()
    held = false
    from = { x: event.clientX, y: event.clientY }
    if (event.button === 0)
      timer = setTimeout(onHeld, LONG_PRESS_MS, event)
  })
  element.addEventListener('pointermove', (event) => {
    if (Math.hypot(event.clientX - from.x, event.clientY - from.y) > MAX_MOVEMENT_PX)
      cancel()
  })
  for (const end of ['pointerup', 'pointercancel', 'pointerleave'])
    element.addEventListener(end, cancel)
  // Browsers send mouse events after a touch, which would move the focus away from what has just opened.
  element.addEventListener('mousedown', event => held && event.preventDefault())
  element.addEventListener('contextmenu', (event) => {
    event.preventDefault()
    event.stopPropagation()
    runHandler(event)
  })
  element.addEventListener('click', (event) => {
    if (held)
      event.stopImmediatePropagation()
    held = false
  }, { capture: true })
}

/**
 * `v-longpress="handler"`: calls the handler on a long press or right click, and suppresses the click that would
 * follow.
 */
export const vLongpress: Directive<HTMLElement, LongPressHandler | undefined> = {
  created: (element, { value }) => {
    handlers.set(element, value)
    if (value)
      listenForLongPress(element)
  },
  updated: (element, { value }) => void handlers.set(element, value),
}
