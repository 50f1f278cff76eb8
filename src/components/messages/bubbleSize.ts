import type { PictureSize } from '@/platform/pictureSize'

const MAX_SIDE_PX = 200
/** Minimum width and height, so that very narrow pictures can still be tapped */
const MIN_SIDE_PX = 44

/**
 * Returns the size at which a picture is displayed in a message: its own, but at most 200 px on its longer side, and at
 * least 44 px on both.
 */
export function getPictureBubbleSize({ width, height }: PictureSize): { width: string, height: string } {
  const scale = Math.min(1, MAX_SIDE_PX / Math.max(width, height, 1))
  const side = (length: number) => `${Math.max(MIN_SIDE_PX, Math.round(length * scale))}px`
  return { width: side(width), height: side(height) }
}
