export interface PictureSize {
  width: number
  height: number
}

/** Returns the width and height of a picture, or undefined if the device can't display it. */
export function readPictureSize(url: string): Promise<PictureSize | undefined> {
  return new Promise((resolve) => {
    const picture = new Image()
    picture.onload = () => resolve(picture.naturalWidth ? { width: picture.naturalWidth, height: picture.naturalHeight } : undefined)
    picture.onerror = () => resolve(undefined)
    picture.src = url
  })
}
