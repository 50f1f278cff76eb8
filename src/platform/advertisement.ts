import type { AdReward } from '@/wire/advertisement'

/** A service that shows rewarded video ads */
export interface AdProvider {
  /** Loads the next ad. Rejects if there is none. */
  load: () => Promise<void>
  /** Shows the ad and returns whether it was watched to the end. Rejects if it can't be shown. */
  show: (reward: AdReward) => Promise<boolean>
  /** Whether the phone provides an advertising id, without which few ads are available */
  hasAdvertisingId?: () => Promise<boolean>
}

let adProvider: AdProvider | undefined

/** Registers the ad service of a phone app. */
export function registerAdProvider(service: AdProvider): void {
  adProvider = service
}

export const getAdProvider = (): AdProvider | undefined => adProvider

/** Shows an ad in an element of a list. Returns a function that removes it. */
export type FeedAdProvider = (element: HTMLElement, place: string) => () => void

let feedAdProvider: FeedAdProvider | undefined
export function registerFeedAdProvider(service: FeedAdProvider): void {
  feedAdProvider = service
}
export const getFeedAdProvider = (): FeedAdProvider | undefined => feedAdProvider
