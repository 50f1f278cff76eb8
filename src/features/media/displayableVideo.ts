/** Video from the media server, which sends it in the resolution that the displaying element needs */
export interface AdaptiveVideo {
  attach: (element: HTMLMediaElement) => unknown
  detach: (element: HTMLMediaElement) => unknown
}

export type DisplayableVideo = MediaStreamTrack | AdaptiveVideo
