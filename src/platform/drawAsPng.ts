/** Draws a picture, or a video's current frame, and returns it as a PNG file of this size. */
export function drawAsPng(source: HTMLVideoElement | HTMLImageElement, width: number, height: number): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')!.drawImage(source, 0, 0, width, height)
  return new Promise((resolve, reject) => canvas.toBlob(png => png ? resolve(png) : reject(new Error('the picture can\'t be drawn'))))
}
