import { closeTopOverlay } from './overlays'
import { back, mayLeave } from './stack'

/** The user's step back, by whatever button: closes what lies on top. False when everything stays. */
export function askBack(): boolean {
  if (closeTopOverlay() || !mayLeave())
    return false
  return back()
}
