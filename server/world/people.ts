import type { Stored } from './collection'
import type { UserRecord } from '@/wire/account'
import type { ACCEPTED, REFUSED, WAITING } from '@/wire/friend'
import { now } from '../clock'
import { collection } from './collection'
import { organizationOf } from './organization'

/** A user as the user sees himself; what others see is up to `publicRecord`. */
export interface User extends Stored {
  name: string
  /** With its area code: "+8613800000001". Empty once the account is cancelled. */
  telephone: string
  email: string
  motto: string
  /** 0 female, 1 male; nothing until the user says it */
  gender?: number
  /** Addresses a friend request or a greeting without telling who it goes to. */
  userKey: string
  /** 1: becomes the friend of whoever asks, without being asked back */
  verify: number
  /** 1: can't be found by telephone, nor added from a group */
  phoneAdd: number
  groupAdd: number
  isVip: boolean
  theme: string
  /** In live rooms, by the diamonds given there */
  imGrade: number
  givenDiamonds?: number
  gyDonateAmount: number
  /** The membership comes with an account of the sister platform or of the partner. */
  userBoundType: '' | 'kvt' | 'qvpl'
  createtime: number
  /** Works for the customer service: everybody may write to this one, and sees the mark. */
  isCustomer?: boolean
  /** Watches over live rooms: enters any, unseen if he likes, and may end it */
  isSuperUser?: boolean
  /** The drawn face of people who were there from the start */
  portrait?: number
  /** When the account was disabled */
  banned?: number
}

/** `uid` has `fid` among the friends; a friendship is two of these. */
export interface Friend extends Stored {
  uid: number
  fid: number
  /** What `uid` calls the friend */
  alias: string
  createtime: number
}

/** `uid` doesn't want to hear from `fid`. */
export interface Block extends Stored {
  uid: number
  fid: number
}

/** `fid` asks `uid` to be friends. */
export interface FriendRequest extends Stored {
  fid: number
  uid: number
  message: string
  state: typeof WAITING | typeof ACCEPTED | typeof REFUSED
  createtime: number
}

/** 1 a user's chat, 2 a group, 3 the system notices, 4 an official account */
export type MuteType = 1 | 2 | 3 | 4

export interface Mute extends Stored {
  uid: number
  targetId: number
  type: MuteType
}

/** Type 0: the target doesn't see the user's moments; 1: the user doesn't see the target's. */
export interface MomentRule extends Stored {
  uid: number
  targetId: number
  type: 0 | 1
}

export const users = collection<User>('users')
/** An account that has ended has no number. */
export const usersByTelephone = users.index(user => user.telephone || undefined)
export const usersByName = users.index(user => user.name)
const customers = users.index(user => !!user.isCustomer)
/** Whom users turn to who need help */
export const customerService = () => customers(true).at(0)
export const usersByKey = users.index(user => user.userKey)
export const nameOf = (uid: number) => users.get(uid)?.name ?? ''

export const friends = collection<Friend>('friends')
export const friendsOf = friends.index(friend => friend.uid)
const friendship = friends.index(({ uid, fid }) => `${uid} ${fid}`)
export const findFriend = (uid: number, fid: number) => friendship(`${uid} ${fid}`).at(0)

export const blocks = collection<Block>('blocks')
export const blocksOf = blocks.index(block => block.uid)
export const blocksAgainst = blocks.index(block => block.fid)
export const findBlock = (uid: number, fid: number) => blocksOf(uid).find(block => block.fid === fid)

/** Whether one of the two has blocked the other: then neither reads the other's words. */
export const areApart = (one: number, other: number) => !!findBlock(one, other) || !!findBlock(other, one)

export const requests = collection<FriendRequest>('friendRequests')
const requestsFrom = requests.index(request => request.fid)
const requestsTo = requests.index(request => request.uid)
export const requestsOf = (uid: number) => [...requestsFrom(uid), ...requestsTo(uid)]
/** One person asks another once; a later request takes the place of the first. */
export const findRequest = (fid: number, uid: number) => requestsFrom(fid).find(request => request.uid === uid)

export const mutes = collection<Mute>('mutes')
export const mutesOf = mutes.index(mute => mute.uid)

export const momentRules = collection<MomentRule>('momentRules')
export const momentRulesOf = momentRules.index(rule => rule.uid)

export function befriend(one: number, other: number, alias = '', otherAlias = ''): void {
  const createtime = now()
  if (!findFriend(one, other))
    friends.add({ uid: one, fid: other, alias, createtime })
  if (!findFriend(other, one))
    friends.add({ uid: other, fid: one, alias: otherAlias, createtime })
}

/** Ends the friendship from both sides; answers whether there was one. */
export function unfriend(one: number, other: number): boolean {
  const sides = [findFriend(one, other), findFriend(other, one)].filter(side => side !== undefined)
  sides.forEach(({ id }) => friends.remove(id))
  return sides.length > 0
}

export function areColleagues(one: number, other: number): boolean {
  const organization = organizationOf(one)
  return !!organization && organization === organizationOf(other)
}

/** `userKey` is for those who ask for friendship. */
export type PublicRecord = Required<Omit<UserRecord, 'organizationId' | 'gender'>> & Pick<User, 'gender'>

/** What `viewer` may read of a user: the numbers are for friends and colleagues. */
export function publicRecord(user: Readonly<User>, viewer: number): PublicRecord {
  const friend = findFriend(viewer, user.id)
  const known = !!friend || viewer === user.id || areColleagues(viewer, user.id)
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
    telephone: known ? user.telephone : '',
    email: known ? user.email : '',
  }
}
