import { closeTopOverlay } from '../overlays'
import { runBackHandlers } from './stack'

/** Handles going back by any button: closes an open overlay, or else asks the page. Returns whether the page may close. */
export function handleBackStep(): boolean {
  return !closeTopOverlay() && runBackHandlers()
}
