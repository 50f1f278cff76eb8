import { closeTopOverlay } from '../overlays'
import { backGuardsAllowClosing } from './stack'

/**
 * Handles the back key, Escape and the browser's back button within the page: closes an open overlay, or else runs the
 * back guards of the top page. Returns false if the page itself may be closed now.
 */
export const handleBackWithinPage = (): boolean => closeTopOverlay() || !backGuardsAllowClosing()
