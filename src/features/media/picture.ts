/** A picture that a media server sends as sharp as the element that shows it */
export interface SentPicture {
  attach: (element: HTMLMediaElement) => unknown
  detach: (element: HTMLMediaElement) => unknown
}

export type Picture = MediaStreamTrack | SentPicture
