/*
 * Turns what the server tells of viewers, likes, gifts and managers into room state and passing
 * moments, and offers the user's own actions around them. `hear` sorts packets by action; each
 * handler then checks the content with `read`, and those whose news names a room drop what belongs
 * to another. Results go into the shared `visit.state`, or out through `moments` and `talk`. Likes
 * are held in two parts, so that own ones show at once and aren't counted twice when the server
 * confirms them.
 */
import type { Room } from '../room'
import type { Talk } from './talk'
import type { Visit } from './visit'
import type { SocketPacket } from '@/wire/packet'
import { getAudienceList, getImUserInfo, getRoomGiftTotal, userGive, userGiveGift, userIsFollowAnchor } from '@/api/live'
import { get_encryption } from '@/common/account/encryption'
import { newest } from '@/common/flow/newest'
import { sameId } from '@/common/ids'
import { read } from '@/common/read'
import { setFollowed } from '@/features/dynamics/follow'
import { toast } from '@/frame/overlays'
import { getAvatar } from '@/store/avatars'
import { audienceNews, giftNews, likeNews, managerNews, welcomeNews } from '@/wire/live'
import { ACTION } from '@/wire/packets'
import { gifts, payDiamonds } from '../gifts'

/**
 * The lowest grade whose entrance raises a banner; 20 itself is included.
 */
const GREETED_FROM = 20
const DIAMONDS_MS = 5000

/** Who watches, what they like and give, and what the server tells of them */
export function givingIn(visit: Visit, talk: Talk) {
  const { id, me, isAnchor, state, moments } = visit
  /** Likes as the server counts them, and own ones that aren't among them yet */
  let [counted, own] = [0, 0]

  // Builds a new object, so that the change is noticed and the other figures are kept.
  const showLikes = () => state.figures = { ...state.figures, likes: counted + own }

  // Takes a new total and settles own likes against it. With 100 counted, 3 own and a total of
  // 110, 10 are new: 3 of them are the user's, `own` falls to 0 and 7 hearts fly for the others.
  function count(total: number) {
    const more = total - counted
    // A repeated or late total changes nothing, so the count never runs backwards.
    if (more < 1)
      return
    const mine = Math.min(own, more)
    own -= mine
    counted = total
    showLikes()
    if (more > mine)
      moments.emit('hearts', more - mine)
  }

  function showFigures({ userSeeTotal: seen = 0, total = 0, userInfoList }: { userSeeTotal?: number, total?: number, userInfoList: { uid: number }[] }) {
    // Counts that are missing become 0, so callers must check first where missing means unknown.
    state.figures = { ...state.figures, seen, total, people: userInfoList.map(({ uid }) => ({ uid, avatar: getAvatar(uid) })) }
  }

  function entered({ action, content, sender }: SocketPacket) {
    const news = read(audienceNews, content)
    if (!news || news.roomId !== id)
      return
    const { username, name, grade, isSuperUser: isSuper } = news
    showFigures(news)
    const isEntrance = sameId(action, ACTION.liveEntered)
    // The figures are already updated for everybody; only the anchor is also told who left.
    if (!isEntrance && !isAnchor)
      return
    state.entry = { name: username || '用户', content: isEntrance ? '来了' : '离开了', grade, isSuper }
    // Without a usable sender id, the name decides whether the entrance is the user's own.
    if (isEntrance && grade >= GREETED_FROM)
      moments.emit('banner', { name: username, grade, isOwn: Number(sender) > 0 ? sameId(sender, me.id) : name === me.name })
  }

  function welcomed(content: unknown) {
    const news = read(welcomeNews, content)
    // News without a room id is accepted; only one that names another room is dropped.
    if (!news || (news.roomId !== undefined && news.roomId !== id))
      return
    state.isManager = news.isManage
    // 0 stands for following here, as it does in `card`.
    state.isFollowing = news.isFollow === 0
    // Both counts must be there, or `showFigures` would set the missing one to 0.
    if (news.userSeeTotal !== undefined && news.total !== undefined)
      showFigures(news)
  }

  function given({ sender, content }: SocketPacket) {
    const news = read(giftNews, content)
    if (!news || news.roomId !== id)
      return
    const { username, giftNum, giftId, grade } = news
    const userId = Number(sender)
    // The list may lack this gift; the line then shows a general word and no image.
    const gift = gifts.list.find(one => one.id === giftId)
    moments.emit('gift', { userId, userName: username, avatar: getAvatar(userId), giftId, num: giftNum })
    talk.add({ kind: 'gift', id: userId, name: username, content: `送出${gift?.giftName ?? '礼物'}`, isSuper: false, grade, gift: { id: giftId, image: gift?.giftImg, count: giftNum } })
  }

  function appointed(content: unknown) {
    const news = read(managerNews, content)
    if (!news || (news.roomId !== undefined && news.roomId !== id))
      return
    state.isManager = news.flag
    toast(news.flag ? '您成为了管理员' : '您被移除了管理员')
  }

  const following = newest<boolean>(isFollowing => state.isFollowing = isFollowing)

  if (isAnchor) {
    visit.every(DIAMONDS_MS, async () => {
      const { data } = await getRoomGiftTotal()
      // Spreads the figures as they are after the wait, so changes made meanwhile survive.
      state.figures = { ...state.figures, diamonds: data.giftTotal }
    })
  }

  const work = {
    async like(likes) {
      // Shown before the server answers; `count` moves them to the confirmed part later.
      own += likes
      showLikes()
      try {
        await userGive(id, likes)
      }
      catch (error) {
        // A total may have settled these likes before the request failed, leaving fewer in `own`
        // than are taken back; hence the floor at 0.
        own = Math.max(0, own - likes)
        showLikes()
        throw error
      }
    },
    async give(giftId, giftNum) {
      const price = gifts.list.find(gift => gift.id === giftId)?.giftPrice ?? 0
      // The amount is price times number: 3 gifts at 10 make 30. The request itself is handed over
      // as a callback.
      await payDiamonds(price * giftNum, async () =>
        (await userGiveGift({ giftId, giftNum, receiveKey: get_encryption(String(id)), roomId: id, roomCode: state.info?.roomCode ?? '' })).data)
    },
    async follow(userId, isFollowed) {
      // The state follows only once this has succeeded, and only when the anchor is the one
      // followed.
      await setFollowed(userId, isFollowed)
      if (userId === id)
        state.isFollowing = isFollowed
    },
    async audience() {
      return (await getAudienceList(id)).data
    },
    async card(userId) {
      const { data } = await getImUserInfo(id, userId)
      return { ...data, id: userId, follow: data.isFollow === 0 }
    },
  } satisfies Partial<Room>

  return {
    work,
    showFigures,
    /** Reads whether the user follows the anchor, which other pages may have changed. */
    async updateFollowing() {
      if (!isAnchor)
        await following.from(userIsFollowAnchor(id).then(({ data }) => data)).catch(error => console.debug('following', error))
    },
    countLikes(total: number) {
      // A record read late can't lower the count: 120 stays 120 when it says 115. Unlike `count`,
      // this sends no hearts and leaves `own` alone.
      counted = Math.max(counted, total)
      showLikes()
    },
    hear(packet: SocketPacket) {
      const { action, sender, content } = packet
      if (sameId(action, ACTION.liveEntered) || sameId(action, ACTION.liveLeft))
        entered(packet)
      else if (sameId(action, ACTION.liveWelcome))
        welcomed(content)
      else if (sameId(action, ACTION.liveGift))
        given(packet)
      // Only the anchor speaks for the room.
      else if (sameId(sender, id) && sameId(action, ACTION.liveManagers))
        appointed(content)
      else if (sameId(sender, id) && sameId(action, ACTION.liveLikes))
        count(read(likeNews, content)?.giveNum ?? 0)
    },
  }
}

export type Giving = ReturnType<typeof givingIn>
