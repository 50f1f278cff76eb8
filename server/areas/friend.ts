import type { ExtendedReply, Routes, SignedInRequest } from '../kernel'
import type { FriendRequest, User } from '../world/people'
import type { AcceptedFriendship, BlackLists } from '@/wire/friend'
import type { FriendApplication, FriendApplicationPage } from '@/wire/user'
import { BLOCKED_BY_PEER } from '@/common/messageRefusals'
import { REQUEST_ACCEPTED, REQUEST_PENDING, REQUEST_REFUSED } from '@/wire/friend'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { avatarUrl } from '../files/urls'
import { createReplyWithExtraFields } from '../kernel'
import { removeBannedUser } from '../live/presence'
import { Refusal } from '../refusal'
import { findGroupMember, isGroupAdmin } from '../world/groups'
import { befriend, blocks, blocksAgainst, blocksOf, findBlock, findFriend, findFriendRequestSentBy, friendRequests, friendRequestsFromOrTo, friends, toUserRecordForViewer, unfriend, users, usersByKey } from '../world/people'
import { findUserFollow, userFollows } from '../world/userFollows'

const PAGE_SIZE = 20

function notify(uid: number, action: string, from: number, content = ''): void {
  channel.deliver(uid, { action, sender: String(from), receiver: String(uid), content, timestamp: now() })
}

/** Accepts a friend request, and notifies both users. Returns the time at which the friendship began. */
function acceptRequest(request: Readonly<FriendRequest>, alias = ''): number {
  const { id, fid, uid } = request
  friendRequests.change(id, { state: REQUEST_ACCEPTED })
  befriend(uid, fid, alias)
  // Both users get the same packet, because it makes their apps save the friend and begin the chat.
  const timestamp = now()
  const packet = { action: ACTION.friendAccepted, sender: String(uid), receiver: String(fid), timestamp }
  channel.deliver(fid, packet)
  channel.deliver(uid, packet)
  return timestamp
}

/**
 * Returns the user who shall get a friend request: found by `userKey` when sent from a profile, and by `id` when sent
 * from a chat. Throws if there is no such account.
 */
function getAddressee({ fields }: SignedInRequest): Readonly<User> {
  const key = fields.text('userKey', '0')
  const user = key === '0' ? users.get(fields.number('id')) : usersByKey(key).at(0)
  if (!user || user.banned)
    throw new Refusal('用户不存在')
  return user
}

function requestFriendship(request: SignedInRequest): void {
  const { actor, fields } = request
  const user = getAddressee(request)
  if (user.id === actor.id)
    throw new Refusal('不能添加自己为好友')
  if (findFriend(actor.id, user.id))
    throw new Refusal('你们已经是好友了')
  if (findBlock(user.id, actor.id))
    throw new Refusal(BLOCKED_BY_PEER)
  const theirRequest = findFriendRequestSentBy(user.id, actor.id)
  // The other user has already sent a friend request: accepts that one.
  if (theirRequest?.state === REQUEST_PENDING) {
    acceptRequest(theirRequest)
    return
  }
  const newRequest = { message: fields.line('message', ''), state: REQUEST_PENDING, createtime: now() } as const
  const existing = findFriendRequestSentBy(actor.id, user.id)
  const sent = existing ? friendRequests.change(existing.id, newRequest) : friendRequests.add({ fid: actor.id, uid: user.id, ...newRequest })
  if (user.verify)
    acceptRequest(sent)
  else
    notify(user.id, ACTION.friendAsked, actor.id, sent.message)
}

/** Returns the friend request from `uid` that the user hasn't answered yet; throws when there is none. */
function getPendingRequest({ actor, fields }: SignedInRequest): Readonly<FriendRequest> {
  const request = findFriendRequestSentBy(fields.number('uid'), actor.id)
  if (request?.state !== REQUEST_PENDING)
    throw new Refusal('该申请已失效')
  return request
}

/** Returns a friend request for the list of either user, with the name and avatar of the other one. */
function toFriendApplication(application: Readonly<FriendRequest>, request: SignedInRequest): FriendApplication {
  const other = users.get(application.fid === request.actor.id ? application.uid : application.fid)
  return {
    ...application,
    name: other?.name ?? '',
    userAvatar: avatarUrl(request, other?.id ?? 0),
    gender: other?.gender,
    motto: other?.motto ?? '',
    imgList: [],
    distance: 0,
  }
}

export function friendRoutes(route: Routes) {
  route.post('/friend/apply/:userKey', requestFriendship)
  route.post('/friend/groupApply', (request) => {
    const groupId = request.fields.number('groupId')
    const user = getAddressee(request)
    // The app sends 0 for people from a meeting, who needn't have a group in common.
    if (groupId && !(findGroupMember(groupId, request.actor.id) && findGroupMember(groupId, user.id)))
      throw new Refusal('对方不在该群聊中')
    if (user.groupAdd && !isGroupAdmin(request.actor.id, groupId))
      throw new Refusal('对方不允许通过群聊添加好友')
    requestFriendship(request)
  })
  route.post('/friend/accept', (request): ExtendedReply<AcceptedFriendship> => createReplyWithExtraFields(undefined, { timestamp: acceptRequest(getPendingRequest(request), request.fields.line('alias', '')) }))
  route.post('/friend/refuse', (request) => {
    friendRequests.change(getPendingRequest(request).id, { state: REQUEST_REFUSED })
  })
  route.get('/newFriend/list', (request): FriendApplicationPage => {
    const all = friendRequestsFromOrTo(request.actor.id).sort((one, other) => other.createtime - one.createtime)
    const first = (request.fields.number('currentPage', 1) - 1) * PAGE_SIZE
    return { totalElements: all.length, content: all.slice(first, first + PAGE_SIZE).map(one => toFriendApplication(one, request)) }
  })

  route.post('/friend/alias', ({ actor, fields }) => {
    const friend = findFriend(actor.id, fields.number('uid'))
    if (!friend)
      throw new Refusal('对方还不是您的好友')
    friends.change(friend.id, { alias: fields.line('alias') })
  })
  route.delete('/friend/:uid', ({ actor, session, fields }) => {
    const uid = fields.number('uid')
    if (!unfriend(actor.id, uid))
      return
    notify(uid, ACTION.unfriended, actor.id)
    // The user's other devices remove the friend and the chat, too. They recognise this packet by its sender: the user.
    channel.deliver(actor.id, { action: ACTION.unfriended, sender: String(actor.id), receiver: String(uid), content: '', timestamp: now() }, session)
  })
}

export function blockListRoutes(route: Routes) {
  route.get('/friend/getBlackList', ({ actor }): Required<BlackLists> => {
    const records = (ids: number[]) => ids.flatMap((id) => {
      const user = users.get(id)
      return user ? [toUserRecordForViewer(user, actor.id)] : []
    })
    return {
      myBlackList: records(blocksOf(actor.id).map(block => block.fid)),
      friendBlackList: records(blocksAgainst(actor.id).map(block => block.uid)),
    }
  })
  /** In this API, DELETE blocks a user, and POST unblocks them. */
  route.delete('/friend/blacklist/:uid', ({ actor, fields }) => {
    const uid = fields.number('uid')
    if (!users.get(uid) || uid === actor.id)
      throw new Refusal('用户不存在')
    if (findBlock(actor.id, uid))
      return
    blocks.add({ uid: actor.id, fid: uid })
    for (const relation of [findUserFollow(actor.id, uid), findUserFollow(uid, actor.id)])
      relation && userFollows.remove(relation.id)
    removeBannedUser(actor.id, uid)
    notify(uid, ACTION.blocked, actor.id)
  })
  route.post('/friend/blacklist/:uid', ({ actor, fields }) => {
    const block = findBlock(actor.id, fields.number('uid'))
    if (!block)
      return
    blocks.remove(block.id)
    notify(block.fid, ACTION.unblocked, actor.id)
  })
}
