import type { Stored } from './collection'
import type { UserRecord } from '@/wire/account'
import type { REQUEST_ACCEPTED, REQUEST_PENDING, REQUEST_REFUSED } from '@/wire/friend'
import { now } from '../clock'
import { defineCollection } from './collection'
import { organizationOf } from './organization'

/** A user with all data. Send others only what `toUserRecordForViewer` returns. */
export interface User extends Stored {
  name: string
  /** With the area code: "+8613800000001". Empty once the account is cancelled. */
  telephone: string
  email: string
  motto: string
  /** 0: female, 1: male; undefined until the user chooses */
  gender?: number
  /** Identifies the user in friend requests and greetings without revealing the id */
  userKey: string
  /** 1: accepts friend requests automatically */
  verify: number
  /**
   * `phoneAdd` 1: the user can't be found by telephone number. `groupAdd` 1: group members can't add the user as a
   * friend.
   */
  phoneAdd: number
  groupAdd: number
  isVip: boolean
  theme: string
  /** Grade in live rooms, by the diamonds given there */
  imGrade: number
  givenDiamonds?: number
  gyDonateAmount: number
  /** Where the membership comes from: the sister platform ("kvt"), the partner ("qvpl") or nowhere */
  userBoundType: '' | 'kvt' | 'qvpl'
  createtime: number
  /** Whether the user belongs to customer service, has its badge and can be messaged by anybody */
  isCustomer?: boolean
  /** Whether the user moderates all live rooms: may enter any, also invisibly, and end it */
  isSuperUser?: boolean
  /** Number of the drawn avatar that a seeded user has */
  portrait?: number
  /** When the account was disabled or cancelled */
  banned?: number
}

/** `fid` is a friend of `uid`. Each friendship has two of these records. */
export interface Friend extends Stored {
  uid: number
  fid: number
  /** The name that `uid` has given the friend */
  alias: string
  createtime: number
}

/** `uid` has blocked `fid`. */
export interface Block extends Stored {
  uid: number
  fid: number
}

/** `fid` asks `uid` to become friends. */
export interface FriendRequest extends Stored {
  fid: number
  uid: number
  message: string
  state: typeof REQUEST_PENDING | typeof REQUEST_ACCEPTED | typeof REQUEST_REFUSED
  createtime: number
}

/** What a user has muted: 1 a user, 2 a group, 3 system notices, 4 an official account */
export type MuteType = 1 | 2 | 3 | 4

export interface Mute extends Stored {
  uid: number
  targetId: number
  type: MuteType
}

/**
 * Who doesn't see whose moments. Type 0: `targetId` can't see those of `uid`; 1: `uid` doesn't want to see those of
 * `targetId`.
 */
export interface MomentRule extends Stored {
  uid: number
  targetId: number
  type: 0 | 1
}

export const users = defineCollection<User>('users')
/** Finds users by telephone number with area code. Cancelled accounts have none. */
export const usersByTelephone = users.index(user => user.telephone || undefined)
export const usersByName = users.index(user => user.name)
const customerServiceUsers = users.index(user => !!user.isCustomer)
/** The account that users in need of help write to */
export const customerServiceUser = () => customerServiceUsers(true).at(0)
export const usersByKey = users.index(user => user.userKey)
export const nameOf = (uid: number) => users.get(uid)?.name ?? ''

export const friends = defineCollection<Friend>('friends')
export const friendsOf = friends.index(friend => friend.uid)
const friendsByPair = friends.index(({ uid, fid }) => `${uid} ${fid}`)
export const findFriend = (uid: number, fid: number) => friendsByPair(`${uid} ${fid}`).at(0)

export const blocks = defineCollection<Block>('blocks')
export const blocksOf = blocks.index(block => block.uid)
export const blocksAgainst = blocks.index(block => block.fid)
export const findBlock = (uid: number, fid: number) => blocksOf(uid).find(block => block.fid === fid)

/** Whether either user has blocked the other; then neither sees the other's posts and comments. */
export const hasBlockBetween = (one: number, other: number) => !!findBlock(one, other) || !!findBlock(other, one)

export const friendRequests = defineCollection<FriendRequest>('friendRequests')
const requestsFrom = friendRequests.index(request => request.fid)
const requestsTo = friendRequests.index(request => request.uid)
export const friendRequestsFromOrTo = (uid: number) => [...requestsFrom(uid), ...requestsTo(uid)]
/** The request of `fid` to become a friend of `uid`. There is at most one: a new request replaces it. */
export const findFriendRequestSentBy = (fid: number, uid: number) => requestsFrom(fid).find(request => request.uid === uid)

export const mutes = defineCollection<Mute>('mutes')
export const mutesOf = mutes.index(mute => mute.uid)

export const momentRules = defineCollection<MomentRule>('momentRules')
export const momentRulesOf = momentRules.index(rule => rule.uid)

export function befriend(one: number, other: number, alias = '', otherAlias = ''): void {
  const createtime = now()
  if (!findFriend(one, other))
    friends.add({ uid: one, fid: other, alias, createtime })
  if (!findFriend(other, one))
    friends.add({ uid: other, fid: one, alias: otherAlias, createtime })
}

/** Ends a friendship on both sides; returns whether there was one. */
export function unfriend(one: number, other: number): boolean {
  const sides = [findFriend(one, other), findFriend(other, one)].filter(side => side !== undefined)
  sides.forEach(({ id }) => friends.remove(id))
  return sides.length > 0
}

export function areColleagues(one: number, other: number): boolean {
  const organization = organizationOf(one)
  return !!organization && organization === organizationOf(other)
}

/** What others may read of a user; `userKey` is for sending a friend request. */
export type UserRecordForViewer = Required<Omit<UserRecord, 'organizationId' | 'gender'>> & Pick<User, 'gender'>

/** Returns what `viewer` may read of a user. Only friends and colleagues get telephone number and email. */
export function toUserRecordForViewer(user: Readonly<User>, viewer: number): UserRecordForViewer {
  const friend = findFriend(viewer, user.id)
  const isClose = !!friend || viewer === user.id || areColleagues(viewer, user.id)
  const { id, name, motto, gender, userKey, isVip, imGrade, gyDonateAmount, userBoundType, groupAdd } = user
  return {
    id,
    name,
    motto,
    gender,
    userKey,
    isVip,
    imGrade,
    gyDonateAmount,
    userBoundType,
    groupAdd,
    alias: friend?.alias ?? '',
    telephone: isClose ? user.telephone : '',
    email: isClose ? user.email : '',
  }
}
