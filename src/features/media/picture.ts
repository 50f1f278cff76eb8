/** Video from a media server, which adapts its resolution to the element it's attached to */
export interface AdaptiveVideo {
  attach: (element: HTMLMediaElement) => unknown
  detach: (element: HTMLMediaElement) => unknown
}

export type DisplayableVideo = MediaStreamTrack | AdaptiveVideo
