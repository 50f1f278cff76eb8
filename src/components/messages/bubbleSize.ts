import type { PictureSize } from '@/platform/pictureSize'

const MAX_SIDE_PX = 200
/** Still large enough to tap */
const MIN_SIDE_PX = 44

/** Returns the size at which a picture is displayed in a message: its own, but at most 200 px on its longer side. */
export function pictureBubbleSize({ width, height }: PictureSize): { width: string, height: string } {
  const scale = Math.min(1, MAX_SIDE_PX / Math.max(width, height, 1))
  const side = (length: number) => `${Math.max(MIN_SIDE_PX, Math.round(length * scale))}px`
  return { width: side(width), height: side(height) }
}
