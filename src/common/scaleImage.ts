const MAX_SIDE = 480

/** Returns the size for a picture's preview: at most 480 pixels on the longer side, with the same proportions. */
export function scaleImage(width: number, height: number): { width: number, height: number } {
  if (width < MAX_SIDE && height < MAX_SIDE)
    return { width, height }
  return width > height
    ? { width: MAX_SIDE, height: Math.trunc(height * MAX_SIDE / width) }
    : { width: Math.trunc(width * MAX_SIDE / height), height: MAX_SIDE }
}
