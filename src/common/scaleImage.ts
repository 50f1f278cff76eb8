const MAX_SIDE = 480

/** The size of a picture's preview, at most 480 pixels on the longer side */
export function scaleImage(width: number, height: number): { width: number, height: number } {
  if (width < MAX_SIDE && height < MAX_SIDE)
    return { width, height }
  return width > height
    ? { width: MAX_SIDE, height: Math.trunc(height * MAX_SIDE / width) }
    : { width: Math.trunc(width * MAX_SIDE / height), height: MAX_SIDE }
}
