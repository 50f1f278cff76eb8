export interface PictureSize {
  width: number
  height: number
}

/** Reads how large a picture is without unpacking it; nothing when this device can't show it. */
export function readPictureSize(url: string): Promise<PictureSize | undefined> {
  return new Promise((resolve) => {
    const picture = new Image()
    picture.onload = () => resolve(picture.naturalWidth ? { width: picture.naturalWidth, height: picture.naturalHeight } : undefined)
    picture.onerror = () => resolve(undefined)
    picture.src = url
  })
}
