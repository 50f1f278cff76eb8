import { closeTopOverlay } from './overlays'
import { back, mayLeave } from './stack'

/** Closes what lies above the page. True when nothing did, and the page itself lets go too. */
export function mayGo(): boolean {
  return !closeTopOverlay() && mayLeave()
}

/** The user's step back, by whatever button: closes what lies on top. False when everything stays. */
export function askBack(): boolean {
  return mayGo() && back()
}
