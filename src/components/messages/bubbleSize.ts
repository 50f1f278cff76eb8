import type { PictureSize } from '@/platform/pictureSize'

const LONGEST_PX = 200
/** Still easy to hit */
const SHORTEST_PX = 44

/** How large a picture stands in a message: in its own size, or with 200 px on its longer side. */
export function bubbleSize({ width, height }: PictureSize): { width: string, height: string } {
  const scale = Math.min(1, LONGEST_PX / Math.max(width, height, 1))
  const side = (length: number) => `${Math.max(SHORTEST_PX, Math.round(length * scale))}px`
  return { width: side(width), height: side(height) }
}
