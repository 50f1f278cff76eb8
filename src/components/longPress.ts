import type { Directive } from 'vue'

/** Answers false where there is nothing to be held: the tap stays one. */
type Handler = (event: MouseEvent) => boolean | void

const HOLD_MS = 400
/** A finger that moves further scrolls. */
const STILL_PX = 10

/** Takes the click that ends the touch under way, if one does: it is meant for nobody. */
export function swallowClick(): void {
  const swallow = (click: Event) => {
    click.stopPropagation()
    click.preventDefault()
  }
  addEventListener('click', swallow, { capture: true, once: true })
  addEventListener('pointerdown', () => removeEventListener('click', swallow, { capture: true }), { capture: true, once: true })
}

const handlers = new WeakMap<HTMLElement, Handler | undefined>()

function watchFinger(element: HTMLElement): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let from = { x: 0, y: 0 }
  let held = false

  const letGo = () => clearTimeout(timer)
  const hold = (event: MouseEvent) => {
    letGo()
    if (held || !element.isConnected)
      return
    held = handlers.get(element)?.(event) !== false
  }

  /** What opens under the finger would take its click when it is lifted. */
  const rest = (event: MouseEvent) => {
    hold(event)
    if (held)
      swallowClick()
  }

  element.addEventListener('pointerdown', (event) => {
    letGo()
    held = false
    from = { x: event.clientX, y: event.clientY }
    if (event.button === 0)
      timer = setTimeout(rest, HOLD_MS, event)
  })
  element.addEventListener('pointermove', (event) => {
    if (Math.hypot(event.clientX - from.x, event.clientY - from.y) > STILL_PX)
      letGo()
  })
  for (const end of ['pointerup', 'pointercancel', 'pointerleave'])
    element.addEventListener(end, letGo)
  // A touch brings its mouse events when it ends: what the long press has opened keeps the focus.
  element.addEventListener('mousedown', event => held && event.preventDefault())
  element.addEventListener('contextmenu', (event) => {
    event.preventDefault()
    event.stopPropagation()
    hold(event)
  })
  element.addEventListener('click', (event) => {
    if (held)
      event.stopImmediatePropagation()
    held = false
  }, { capture: true })
}

/** `v-longpress="handler"`: a finger held on the element, or the mouse's second button. The tap that ends it is no click. */
export const vLongpress: Directive<HTMLElement, Handler | undefined> = {
  created: (element, { value }) => {
    handlers.set(element, value)
    if (value)
      watchFinger(element)
  },
  updated: (element, { value }) => void handlers.set(element, value),
}
