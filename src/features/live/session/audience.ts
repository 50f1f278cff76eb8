/*
 * Turns a live room's packets into viewer figures, entry notices, gift lines and effects, and
 * offers the matching requests to the user interface. `receive` looks at the action and hands the
 * packet to one handler, where content that fails its schema changes nothing. Results go to the
 * shared `state`, to `effects` for momentary events, or to `chat`. Likes are displayed before the
 * server confirms them, so two counters are kept and their sum is shown.
 */
import type { Room } from '../room'
import type { RoomChat } from './chat'
import type { LiveSessionContext } from './context'
import type { SocketPacket } from '@/wire/packet'
import { getAudienceList, getImUserInfo, getRoomGiftTotal, userGive, userGiveGift, userIsFollowAnchor } from '@/api/live'
import { get_encryption } from '@/common/account/encryption'
import { createLatestResponseHandler } from '@/common/flow/createLatestResponseHandler'
import { sameId } from '@/common/ids'
import { tryParseWithSchema } from '@/common/schema'
import { setUserFollowed } from '@/features/dynamics/follow'
import { toast } from '@/frame/overlays'
import { getAvatar } from '@/store/avatars'
import { audiencePacket, giftPacket, likePacket, managerPacket, welcomePacket } from '@/wire/live'
import { ACTION } from '@/wire/packets'
import { gifts, sendGiftAndUpdateBalance } from '../gifts'

const MIN_BANNER_GRADE = 20
const DIAMONDS_INTERVAL_MS = 5000

/** Creates the part of a live session that handles its viewers, likes, gifts and followers. */
export function createAudienceAndGifts(context: LiveSessionContext, chat: RoomChat) {
  const { id, me, isAnchor, state, effects } = context
  /** The likes counted by the server, and the user's own likes that aren't counted yet */
  let [counted, uncounted] = [0, 0]

  // `figures` is replaced as a whole because `state` is only shallowly reactive.
  const updateLikes = () => state.figures = { ...state.figures, likes: counted + uncounted }

  // A new total first uses up the user's own pending likes; the rest came from others and is
  // emitted as hearts. With 100 counted, 5 uncounted and a total of 108, `more` is 8 and `mine` is
  // 5: the display goes from 105 to 108, and `hearts` gets 3. A total that isn't higher is
  // ignored, so a late packet can't lower the count.
  function applyLikeCount(total: number) {
    const more = total - counted
    if (more < 1)
      return
    const mine = Math.min(uncounted, more)
    uncounted -= mine
    counted = total
    updateLikes()
    if (more > mine)
      effects.emit('hearts', more - mine)
  }

  // An omitted `userSeeTotal` or `total` becomes 0, so `onWelcome` calls this only when it has
  // both.
  function updateFigures({ userSeeTotal: seen = 0, total = 0, userInfoList }: { userSeeTotal?: number, total?: number, userInfoList: { uid: number }[] }) {
    state.figures = { ...state.figures, seen, total, people: userInfoList.map(({ uid }) => ({ uid, avatar: getAvatar(uid) })) }
  }

  function onEnteredOrLeft({ action, content, sender }: SocketPacket) {
    const news = tryParseWithSchema(audiencePacket, content)
    if (!news || news.roomId !== id)
      return
    const { username, name, grade, isSuperUser: isSuper } = news
    // The figures change for everybody, before the return below: only the anchor gets a notice
    // that someone has left.
    updateFigures(news)
    const isEntrance = sameId(action, ACTION.liveEntered)
    if (!isEntrance && !isAnchor)
      return
    state.entry = { name: username || '用户', content: isEntrance ? '来了' : '离开了', grade, isSuper }
    // If the sender isn't a positive number, the names decide whether this is the user's own
    // entrance.
    if (isEntrance && grade >= MIN_BANNER_GRADE)
      effects.emit('banner', { name: username, grade, isOwn: Number(sender) > 0 ? sameId(sender, me.id) : name === me.name })
  }

  function onWelcome(content: unknown) {
    const news = tryParseWithSchema(welcomePacket, content)
    if (!news || (news.roomId !== undefined && news.roomId !== id))
      return
    state.isManager = news.isManage
    // 0 means that the user follows the anchor, as in `fetchUserCard`.
    state.isFollowing = news.isFollow === 0
    if (news.userSeeTotal !== undefined && news.total !== undefined)
      updateFigures(news)
  }

  function onGift({ sender, content }: SocketPacket) {
    const news = tryParseWithSchema(giftPacket, content)
    if (!news || news.roomId !== id)
      return
    const { username, giftNum, giftId, grade } = news
    const userId = Number(sender)
    // The gift may be missing from the list; the chat line then has a general word and no image.
    const gift = gifts.list.find(one => one.id === giftId)
    effects.emit('gift', { userId, userName: username, avatar: getAvatar(userId), giftId, num: giftNum })
    chat.add({ kind: 'gift', id: userId, name: username, content: `送出${gift?.giftName ?? '礼物'}`, isSuper: false, grade, gift: { id: giftId, image: gift?.giftImg, count: giftNum } })
  }

  function onManagerChange(content: unknown) {
    const news = tryParseWithSchema(managerPacket, content)
    if (!news || (news.roomId !== undefined && news.roomId !== id))
      return
    state.isManager = news.flag
    toast(news.flag ? '您成为了管理员' : '您被移除了管理员')
  }

  const following = createLatestResponseHandler<boolean>(isFollowing => state.isFollowing = isFollowing)

  if (isAnchor) {
    // If a request fails, the last diamonds stay displayed and `context.every` tries again at the
    // next interval.
    context.every(DIAMONDS_INTERVAL_MS, async () => {
      const { data } = await getRoomGiftTotal()
      state.figures = { ...state.figures, diamonds: data.giftTotal }
    })
  }

  const work = {
    async sendLikes(likes) {
      // Added before the request, so that the display reacts at once.
      uncounted += likes
      updateLikes()
      try {
        await userGive(id, likes)
      }
      catch (error) {
        // Meanwhile `applyLikeCount` may have moved some of these likes to `counted`. If 5 were
        // sent and only 2 are still uncounted, the result is 0 rather than -3.
        uncounted = Math.max(0, uncounted - likes)
        updateLikes()
        throw error
      }
    },
    async sendGift(giftId, giftNum) {
      const price = gifts.list.find(gift => gift.id === giftId)?.giftPrice ?? 0
      await sendGiftAndUpdateBalance(price * giftNum, async () =>
        (await userGiveGift({ giftId, giftNum, receiveKey: get_encryption(String(id)), roomId: id, roomCode: state.info?.roomCode ?? '' })).data)
    },
    // A room's id is its anchor's user id, so only following that user changes `isFollowing`, and
    // only after the request has succeeded.
    async follow(userId, isFollowed) {
      await setUserFollowed(userId, isFollowed)
      if (userId === id)
        state.isFollowing = isFollowed
    },
    async fetchAudience() {
      return (await getAudienceList(id)).data
    },
    async fetchUserCard(userId) {
      const { data } = await getImUserInfo(id, userId)
      return { ...data, id: userId, follow: data.isFollow === 0 }
    },
  } satisfies Partial<Room>

  return {
    work,
    updateFigures,
    /** Reloads whether the user follows the anchor, which may have changed on another page. */
    async updateFollowing() {
      if (!isAnchor)
        await following.track(userIsFollowAnchor(id).then(({ data }) => data)).catch(error => console.debug('following', error))
    },
    countLikes(total: number) {
      // The room's record may be older than a like packet that was applied already, so the higher
      // total is kept. Unlike `applyLikeCount`, this emits no hearts.
      counted = Math.max(counted, total)
      updateLikes()
    },
    // A like packet that can't be parsed counts as 0, which `applyLikeCount` ignores.
    receive(packet: SocketPacket) {
      const { action, sender, content } = packet
      if (sameId(action, ACTION.liveEntered) || sameId(action, ACTION.liveLeft))
        onEnteredOrLeft(packet)
      else if (sameId(action, ACTION.liveWelcome))
        onWelcome(content)
      else if (sameId(action, ACTION.liveGift))
        onGift(packet)
      // Changes of managers and like counts are valid only if the anchor has sent them.
      else if (sameId(sender, id) && sameId(action, ACTION.liveManagers))
        onManagerChange(content)
      else if (sameId(sender, id) && sameId(action, ACTION.liveLikes))
        applyLikeCount(tryParseWithSchema(likePacket, content)?.giveNum ?? 0)
    },
  }
}

export type Audience = ReturnType<typeof createAudienceAndGifts>
