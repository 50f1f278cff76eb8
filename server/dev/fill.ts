/*
 * Fills a user's account with sample data, for trying the app with long lists. Friends are the
 * basis: messages and moments come from the user's friends, and users are created when there are
 * too few. Texts, senders and pictures are chosen by counting, not at random, so the same request
 * gives a similar result each time. Entries are dated backwards from the current server time, one
 * second apart.
 */
import { OWNER } from '@/wire/group'
import { LIKE, MOMENT_TYPE, VISIBLE_TO_FRIENDS } from '@/wire/moment'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { nextId } from '../messaging/ids'
import { storePacketForUser } from '../messaging/mailboxes'
import { addMemberSilently } from '../messaging/membership'
import { createScenePictureName } from '../pictures/defaultPicture'
import { addUser } from '../signIn/accounts'
import { groups } from '../world/groups'
import { messages } from '../world/messages'
import { momentEntries, moments } from '../world/moments'
import { befriend, friendsOf, users } from '../world/people'

const TEXTS = ['好的', '晚点回你', '这张照片拍得真好', '明天见', '刚到家', '哈哈哈哈', '我看看日程再说', '路上堵车，会晚十分钟', '收到', '周末一起吃饭吧']
const INTERVAL_MS = 1000

/**
 * Numbers the user by the current count: with 30 users, the next is "朋友31". The gender alternates
 * with that number.
 */
function addSampleUser(): number {
  const at = users.size + 1
  return addUser({ name: `朋友${at}`, telephone: `+8617${String(at).padStart(9, ACTION.message)}`, gender: at % 2, portrait: at }).id
}

/** Returns the ids of `count` friends of the user. Creates sample users as friends if there are fewer. */
export function findOrCreateFriends(userId: number, count: number): number[] {
  // Existing friends come first, so repeated calls reuse them, and new users are added only for
  // the rest.
  const friends = friendsOf(userId).map(friend => friend.fid)
  while (friends.length < count) {
    const friend = addSampleUser()
    befriend(userId, friend)
    friends.push(friend)
  }
  // A user may have more friends than requested; callers get at most `count`.
  return friends.slice(0, count)
}

/** Creates `count` groups that the user owns, each with `size` members. */
export function createSampleGroups(userId: number, count: number, size: number): void {
  // The owner counts as a member and is already among the users, so `size` users in all are
  // enough.
  while (users.size < size)
    addSampleUser()
  // For a size of 20, takes 19 users other than the owner. They needn't be the owner's friends,
  // and each group gets the same ones.
  const others = users.all().map(({ id }) => id).filter(id => id !== userId).slice(0, size - 1)
  for (let at = 1; at <= count; at++) {
    const createtime = now()
    const group = groups.add({ uid: userId, name: `群聊${at}`, notice: '', state: 0, allowjoin: 0, createtime })
    // The owner is added separately, with the owner's role; the others get the default one.
    addMemberSilently(group, userId, OWNER)
    others.forEach(uid => addMemberSilently(group, uid))
  }
}

/** Adds `count` messages to the user that the user's devices haven't received yet, from `chats` friends in turn. */
export function addUndeliveredMessages(userId: number, chats: number, count: number): void {
  const friends = findOrCreateFriends(userId, chats)
  // With 3 messages, the timestamps are 3, 2 and 1 seconds ago, so none lies in the future.
  const start = now() - count * INTERVAL_MS
  for (let at = 0; at < count; at++) {
    const [sender, timestamp, content] = [friends[at % friends.length], start + at * INTERVAL_MS, TEXTS[at % TEXTS.length]]
    // The message is recorded once with numeric user ids. The copy waiting for the devices has the
    // same id but carries the users as strings, as packets do.
    const { id } = messages.add({ id: nextId(), action: ACTION.message, sender, receiver: userId, format: 0, content, title: '', timestamp })
    storePacketForUser(userId, { id, action: ACTION.message, sender: String(sender), receiver: String(userId), extra: '', title: '', content, format: 0, timestamp })
  }
}

/** Adds `count` moments of the user's friends, each with three pictures and two likes. */
export function addMomentsOfFriends(userId: number, count: number): void {
  const friends = findOrCreateFriends(userId, 10)
  // There are 40 picture numbers, used in a circle: the moment at 39 displays 39, 0 and 1.
  const picture = (at: number) => ({ bucket: 'album', image: createScenePictureName('sea', at % 40), ow: 960, oh: 720, tw: 480, th: 360 })
  for (let at = 0; at < count; at++) {
    // Later entries are newer; the last is one second old.
    const createTime = now() - (count - at) * INTERVAL_MS
    const { id: momentId } = moments.add({
      uid: friends[at % friends.length],
      type: MOMENT_TYPE.pictures,
      text: TEXTS[at % TEXTS.length],
      content: JSON.stringify([at, at + 1, at + 2].map(picture)),
      metadata: '{}',
      visibleType: VISIBLE_TO_FRIENDS,
      visibleList: [],
      createTime,
    })
    // The same two friends like every moment, including their own.
    friends.slice(0, 2).forEach(uid => momentEntries.add({ momentId, uid, type: LIKE, deleted: false, createTime }))
  }
}
