import { closeTopOverlay } from '../overlays'
import { backGuardsAllowClosing } from './stack'

/**
 * Decides what the back key, Escape and the browser's back button do: closes an open overlay, or else runs the back
 * guards of the top page. Returns whether the caller may close that page.
 */
export function closeOverlayOrAskPage(): boolean {
  return !closeTopOverlay() && backGuardsAllowClosing()
}
