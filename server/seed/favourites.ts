import type { Content } from './contents'
import { now } from '../clock'
import { favourites } from '../world/favourites'
import { nameOf } from '../world/people'
import { createLinkMessageContent, createPhotoMessageContent, createPlaceMessageContent } from './contents'

const HOUR = 3_600_000

/** The first user's saved messages, latest first */
const SAVED: [hoursAgo: number, by: number, what: Content][] = [
  [1, 2, '周六早上七点在东门集合，记得带水和帽子。'],
  [5, 2, createPhotoMessageContent('hills', 2)],
  [30, 6, createPlaceMessageContent('安和书店', '青湖巷517号', 30.2741, 120.1551)],
  [52, 4, createLinkMessageContent('杭州周边适合带孩子去的十条步道', 'https://example.com/walks')],
  [120, 10, '面馆电话 13800000010，老板说提前半小时打就行。'],
  [400, 8, createPhotoMessageContent('books', 5)],
]

export function seedFavourites(): void {
  for (const [hoursAgo, by, what] of SAVED.toReversed()) {
    const message = typeof what === 'string' ? { format: 0, content: what } : what
    favourites.add({ uid: 1, ...message, extra: JSON.stringify({ subtitle: nameOf(by) }), createTime: now() - hoursAgo * HOUR })
  }
}
