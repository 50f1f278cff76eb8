import type { User } from '../world/people'
import { leads, robots } from '../world/groups'
import { findFile } from './store'

interface Bucket {
  mayWrite(actor: Readonly<User>, name: string): boolean
  /** Its files are replaced now and then: a picture of somebody, kept under his id. */
  changes?: boolean
}

const own: Bucket = { changes: true, mayWrite: (actor, name) => name === String(actor.id) }

/** A name belongs to whoever used it first. */
const fresh = (bucket: string): [string, Bucket] => [bucket, {
  mayWrite: (actor, name) => (findFile(bucket, name)?.uid ?? actor.id) === actor.id,
}]

/** Where files go that the app names */
export const buckets = new Map<string, Bucket>([
  ['user-icon', own],
  ['user-banner', own],
  ['moment-wallpaper', own],
  ['group-icon', { changes: true, mayWrite: (actor, name) => leads(actor.id, Number(name)) }],
  ['robot-logo', { changes: true, mayWrite: (actor, name) => robots.get(Number(name))?.uid === actor.id }],
  fresh('chat-space'),
  fresh('moment-space'),
])

/** Where files go that the server names */
export const folders = ['album', 'complaint', 'storeOffline', 'evaluate', 'live', 'idea', 'liveGoods']
