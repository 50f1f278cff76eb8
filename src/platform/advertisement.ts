import type { AdReward } from '@/wire/advertisement'

/** A service of the phone app that shows video ads, for which the user gets a reward */
export interface RewardedAdProvider {
  /** Loads the next ad. Rejects if there is none. */
  load: () => Promise<void>
  /** Shows the ad and returns whether it was watched to the end. Rejects if it can't be shown. */
  show: (reward: AdReward) => Promise<boolean>
  /** Whether the phone provides an advertising id, without which few ads are available */
  hasAdvertisingId?: () => Promise<boolean>
}

let rewardedAdProvider: RewardedAdProvider | undefined

/** Sets the service that shows rewarded video ads. Without one, the app offers none. */
export function registerRewardedAdProvider(service: RewardedAdProvider): void {
  rewardedAdProvider = service
}

export const getRewardedAdProvider = (): RewardedAdProvider | undefined => rewardedAdProvider

/** Shows an ad of the slot `place` inside an element of a page. Returns a function that removes the ad. */
export type FeedAdProvider = (element: HTMLElement, place: string) => () => void

let feedAdProvider: FeedAdProvider | undefined
export function registerFeedAdProvider(service: FeedAdProvider): void {
  feedAdProvider = service
}
export const getFeedAdProvider = (): FeedAdProvider | undefined => feedAdProvider
