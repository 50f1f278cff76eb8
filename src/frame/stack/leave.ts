import { closeTopOverlay } from '../overlays'
import { mayLeave } from './stack'

/** The user's step back, by whatever button, closes what lies above the page first. True when nothing did, and the page lets go too. */
export function mayGo(): boolean {
  return !closeTopOverlay() && mayLeave()
}
