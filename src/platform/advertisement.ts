import type { AdReward } from '@/wire/advertisement'

/** A service that shows films for a reward. */
export interface AdSupplier {
  /** Fetches the next film. Rejects when there is none. */
  load: () => Promise<void>
  /** Answers whether it was watched to its end. Rejects when it can't be shown. */
  show: (reward: AdReward) => Promise<boolean>
  /** False where the phone keeps its advertising identifier to itself: there is little to show then. */
  knowsDevice?: () => Promise<boolean>
}

let supplier: AdSupplier | undefined

/** The shell of a phone that has such a service names it here. */
export function provideAds(service: AdSupplier): void {
  supplier = service
}

export const adSupplier = (): AdSupplier | undefined => supplier

/** Draws an advertisement of this place into an element, until the returned function is called. */
export type FeedSupplier = (element: HTMLElement, place: string) => () => void

let feed: FeedSupplier | undefined
export function provideFeedAds(service: FeedSupplier): void {
  feed = service
}
export const feedSupplier = (): FeedSupplier | undefined => feed
