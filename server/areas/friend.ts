import type { Call, Extended, Routes } from '../kernel'
import type { FriendRequest, User } from '../world/people'
import type { Session } from '../world/sessions'
import type { Agreed, BlackLists } from '@/wire/friend'
import type { FriendApplication, FriendApplicationPage } from '@/wire/user'
import { BLOCKED_BY_PEER } from '@/common/refusals'
import { ACCEPTED, REFUSED, WAITING } from '@/wire/friend'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { avatarOf } from '../files/addresses'
import { withFields } from '../kernel'
import { Refusal } from '../refusal'
import { findMember, leads } from '../world/groups'
import { befriend, blocks, blocksAgainst, blocksOf, findBlock, findFriend, findRequest, friends, publicRecord, requests, requestsOf, unfriend, users, usersByKey } from '../world/people'
import { findRelation, relations } from '../world/relations'

const PAGE = 20

function tell(uid: number, action: string, from: number, content = '', session?: Readonly<Session>): void {
  channel.deliver(uid, { action, sender: String(from), receiver: String(uid), content, timestamp: now() }, session)
}

/** Answers when the friendship began. */
function accept(request: Readonly<FriendRequest>, alias = ''): number {
  const { id, fid, uid } = request
  requests.change(id, { state: ACCEPTED })
  befriend(uid, fid, alias)
  // Both hear the same: in the chat of the one who asked it is the new friend's first word, in the other's it is the own.
  const timestamp = now()
  const packet = { action: ACTION.friendAccepted, sender: String(uid), receiver: String(fid), timestamp }
  channel.deliver(fid, packet)
  channel.deliver(uid, packet)
  return timestamp
}

/** A profile is opened by its key; chats know only the id. */
function asked({ fields }: Call): Readonly<User> {
  const key = fields.text('userKey', '0')
  const user = key === '0' ? users.get(fields.number('id')) : usersByKey(key).at(0)
  if (!user || user.banned)
    throw new Refusal('用户不存在')
  return user
}

function ask(call: Call): void {
  const { actor, fields } = call
  const user = asked(call)
  if (user.id === actor.id)
    throw new Refusal('不能添加自己为好友')
  if (findFriend(actor.id, user.id))
    throw new Refusal('你们已经是好友了')
  if (findBlock(user.id, actor.id))
    throw new Refusal(BLOCKED_BY_PEER)
  const theirs = findRequest(user.id, actor.id)
  // Both want it: nobody is left to be asked.
  if (theirs?.state === WAITING) {
    accept(theirs)
    return
  }
  const fresh = { message: fields.line('message', ''), state: WAITING, createtime: now() } as const
  const known = findRequest(actor.id, user.id)
  const request = known ? requests.change(known.id, fresh) : requests.add({ fid: actor.id, uid: user.id, ...fresh })
  if (user.verify)
    accept(request)
  else
    tell(user.id, ACTION.friendAsked, actor.id, request.message)
}

/** The request of `uid` that the actor hasn't answered yet */
function openRequest({ actor, fields }: Call): Readonly<FriendRequest> {
  const request = findRequest(fields.number('uid'), actor.id)
  if (request?.state !== WAITING)
    throw new Refusal('该申请已失效')
  return request
}

/** How a request stands in the list of either side: with the name and the words of the other one */
function rowOf(request: Readonly<FriendRequest>, call: Call): FriendApplication {
  const other = users.get(request.fid === call.actor.id ? request.uid : request.fid)
  return {
    ...request,
    name: other?.name ?? '',
    userAvatar: avatarOf(call, other?.id ?? 0),
    gender: other?.gender,
    motto: other?.motto ?? '',
    imgList: [],
    distance: 0,
  }
}

export function friend(route: Routes) {
  route.post('/friend/apply/:userKey', ask)
  route.post('/friend/groupApply', (call) => {
    const groupId = call.fields.number('groupId')
    const user = asked(call)
    if (!findMember(groupId, call.actor.id) || !findMember(groupId, user.id))
      throw new Refusal('对方不在该群聊中')
    if (user.groupAdd && !leads(call.actor.id, groupId))
      throw new Refusal('对方不允许通过群聊添加好友')
    ask(call)
  })
  route.post('/friend/accept', (call): Extended<Agreed> => withFields(undefined, { timestamp: accept(openRequest(call), call.fields.line('alias', '')) }))
  route.post('/friend/refuse', (call) => {
    requests.change(openRequest(call).id, { state: REFUSED })
  })
  route.get('/newFriend/list', (call): FriendApplicationPage => {
    const all = requestsOf(call.actor.id).sort((one, other) => other.createtime - one.createtime)
    const first = (call.fields.number('currentPage', 1) - 1) * PAGE
    return { totalElements: all.length, content: all.slice(first, first + PAGE).map(request => rowOf(request, call)) }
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
    tell(uid, ACTION.unfriended, actor.id)
    // The actor's other devices lose the friend too.
    tell(actor.id, ACTION.unfriended, uid, '', session)
  })

  route.get('/friend/getBlackList', ({ actor }): Required<BlackLists> => {
    const records = (ids: number[]) => ids.flatMap((id) => {
      const user = users.get(id)
      return user ? [publicRecord(user, actor.id)] : []
    })
    return {
      myBlackList: records(blocksOf(actor.id).map(block => block.fid)),
      friendBlackList: records(blocksAgainst(actor.id).map(block => block.uid)),
    }
  })
  /** DELETE takes a person out of one's life, POST lets the person in again. */
  route.delete('/friend/blacklist/:uid', ({ actor, fields }) => {
    const uid = fields.number('uid')
    if (!users.get(uid) || uid === actor.id)
      throw new Refusal('用户不存在')
    if (findBlock(actor.id, uid))
      return
    blocks.add({ uid: actor.id, fid: uid })
    for (const relation of [findRelation(actor.id, uid), findRelation(uid, actor.id)])
      relation && relations.remove(relation.id)
    tell(uid, ACTION.blocked, actor.id)
  })
  route.post('/friend/blacklist/:uid', ({ actor, fields }) => {
    const block = findBlock(actor.id, fields.number('uid'))
    if (!block)
      return
    blocks.remove(block.id)
    tell(block.fid, ACTION.unblocked, actor.id)
  })
}
