import type { OwnMedia } from '@/features/media/ownMedia'

/** Smoothing styles by their index, and the whitening; levels go from 0 to 9. */
export interface Beauty {
  smooth: readonly [smooth: number, natural: number, third: number]
  white: number
}

/** 360p, 540p and 720p */
export type Quality = 0 | 1 | 2

/** The camera, microphone and screen of whoever is on air, or about to be. Each operation that fails changes nothing and rejects. */
export interface RoomDevices {
  readonly media: Readonly<OwnMedia>
  readonly beauty: Readonly<Beauty>
  readonly quality: Quality
  /** How often the screen may still be shared in this visit */
  readonly canShare: boolean
  turnCamera: () => Promise<void>
  setQuality: (quality: Quality) => Promise<void>
  setBeauty: (beauty: Partial<Beauty>) => void
  /** Resolves without a word when the user cancels the choice. */
  shareScreen: (isShared: boolean) => Promise<void>
}
