const LONGEST = 480

/** The size of a picture's preview: 480 on its longer side, unless it is small anyway. */
export function scaleImage(width: number, height: number): { width: number, height: number } {
  if (width < LONGEST && height < LONGEST)
    return { width, height }
  return width > height
    ? { width: LONGEST, height: Math.trunc(height * LONGEST / width) }
    : { width: Math.trunc(width * LONGEST / height), height: LONGEST }
}
