/*
 * Keeps the chat of a room: what is heard and what the user says both pass through `take` and
 * `add` into a waiting list, and a flush once a second sorts it into `state.lines`. Danmaku also
 * enter a queue of their own, from which a flush lets one fly. Sending goes through the server,
 * whose answer gives the line its number and final text. Orders and the anchor's direction use the
 * same message format without becoming lines.
 */
import type { Room, RoomLine } from '../room'
import type { Visit } from './visit'
import type { LiveGroupMessage } from '@/wire/roomEngine'
import { ApiError } from '@/api/client'
import { orderMessage, textMessage } from '@/api/roomEngine'
import { sameId } from '@/common/ids'
import { readJson } from '@/common/json'
import { read } from '@/common/read'
import { decodeEntities } from '@/common/texts/entities'
import { serverNow } from '@/common/time/serverTime'
import { hint_text, toast } from '@/frame/overlays'
import { useRoot } from '@/store/root'
import { DANMAKU_MS, FORBIDDEN_TO_SPEAK, liveGroupMessage, LONGEST_DANMAKU, SAYS } from '@/wire/roomEngine'

const NOTICE = '本平台提倡绿色健康直播，严谨在平台内出现诱导未成年人送礼打赏、诈骗、赌博、非法转移财产、低俗色情、吸烟酗酒、人身伤害等不当行为，若有违反，平台有权对您采取包括暂停支付收益、冻结或封禁账号等措施，同时向相关部门依法追究您的法律责任。如因此给平台造成损失，有权向您全额追偿!'
export const MOST_LINES = 150
const FLUSH_MS = 1000
/** What was cried out minutes ago needn't fly any more. */
const MOST_WAITING = 20

/**
 * Holds the sort number beside the line, so it stays out of what the page gets.
 */
interface Placed {
  line: RoomLine
  /** The server's order, in which everybody reads the same */
  order: number
}

export type Said = Omit<RoomLine, 'key'>

/** The chat of a room: lines come in once a second, the newest on top, and danmaku one at a time. */
export function talkIn(visit: Visit) {
  const { id, isAnchor, state, moments } = visit
  let placed: Placed[] = []
  let waiting: Placed[] = []
  const danmaku: RoomLine[] = []
  let lastKey = 0
  let lastOrder = 0
  let isClear = false
  // Far enough back that the first danmaku passes the time check.
  let danmakuAt = -Infinity

  // Without a number from the server a line goes on top of everything so far, even if the clock
  // lags: with `lastOrder` 1000 and a clock at 990 it gets 1000, and its higher key wins the tie.
  function add(said: Said, order = Math.max(lastOrder, serverNow())): RoomLine {
    const line = { ...said, key: ++lastKey }
    lastOrder = Math.max(lastOrder, order)
    waiting.push({ line, order })
    return line
  }

  function flush() {
    if (waiting.length) {
      // Sorted before it is cut: a message numbered 7 that arrives after 8 still goes below it,
      // and what falls off is the oldest.
      placed = [...placed, ...waiting].sort((one, other) => other.order - one.order || other.line.key - one.line.key).slice(0, MOST_LINES)
      waiting = []
      state.lines = placed.map(({ line }) => line)
    }
    // One for each flush, so three in the queue take three seconds. While the screen is clear they
    // wait.
    if (!isClear && danmaku.length)
      moments.emit('danmaku', danmaku.shift()!)
  }

  function take({ type, content, name, isSuper, grade, symbol }: LiveGroupMessage, from: number, order: number, isOwn: boolean) {
    const isDanmaku = type === SAYS.danmaku
    const line = add({
      kind: isDanmaku ? 'danmaku' : 'chat',
      id: from,
      name: !isOwn && sameId(from, id) ? '主播' : name,
      content: decodeEntities(content),
      isSuper,
      grade,
      symbol: isDanmaku ? symbol : undefined,
    }, order)
    if (isDanmaku) {
      danmaku.push(line)
      // Drops the oldest beyond the limit: 23 waiting lose the first 3. With fewer than the limit
      // the count is negative, and `splice` removes nothing.
      danmaku.splice(0, danmaku.length - MOST_WAITING)
    }
  }

  const compose = (type: number, content: string, more: Partial<LiveGroupMessage> = {}) =>
    ({ roomId: String(id), type, content, name: visit.me.name || '匿名用户', id: visit.me.id, isSuper: state.isSuper, ...more })

  async function send(type: number, content: string): Promise<{ number: number, message: LiveGroupMessage }> {
    const message = compose(type, content)
    const { data } = await textMessage(id, JSON.stringify(message))
    // The server may have changed the text, so its version is preferred; if that can't be read,
    // what was sent is shown.
    return { number: data.number, message: read(liveGroupMessage, readJson(data.text)) ?? read(liveGroupMessage, message)! }
  }

  // The reasons are tried in order and the first one is told. The last yields false when enough
  // time has passed, which counts as no refusal.
  function mayFly(text: string): boolean {
    const refusal = !state.canSendDanmaku
      ? '只有管理员和Orvane会员才能发弹幕'
      : text.length > LONGEST_DANMAKU
        ? '弹幕内容不能超过10个字'
        : performance.now() - danmakuAt < DANMAKU_MS && '弹幕只能10秒发一次哦~'
    if (refusal)
      toast(refusal)
    return !refusal
  }

  // Order 0 puts the notice below every numbered line, and it is the first to go once the chat is
  // full. Flushed at once, so the chat doesn't start empty.
  add({ kind: 'notice', name: '', content: NOTICE, isSuper: false }, 0)
  flush()
  visit.every(FLUSH_MS, flush)

  return {
    add,
    /** Sets something for everybody in the room. Why it failed the user reads, unless nobody has asked for it. */
    async order(type: number, content: string, more: Partial<LiveGroupMessage> = {}, quiet = false): Promise<void> {
      // A failure is passed on to the caller; nothing is caught here.
      await orderMessage(id, JSON.stringify(compose(type, content, more)), quiet)
    },
    hear(from: number, order: number, text: string) {
      // Text that can't be read or that names another room is dropped without a word.
      const message = read(liveGroupMessage, readJson(text))
      if (!message || !sameId(message.roomId, id))
        return
      if (message.type === SAYS.chat || message.type === SAYS.danmaku)
        take(message, from, order, false)
      else if (message.type === SAYS.direction && sameId(from, id))
        state.direction = Number(message.content) === 0 ? 0 : 1
    },
    // Chat lines go on as before; this holds back the danmaku alone, and the queue's limit still
    // applies meanwhile.
    clearScreen: (clear: boolean) => void (isClear = clear),
    async say(text: string, isDanmaku = false) {
      const content = text.trim()
      if (!content)
        toast('内容不能为空')
      if (!content || (isDanmaku && !mayFly(content)))
        return false
      // The time is taken before sending, so a second danmaku is refused while the first is under
      // way. A failed one puts the old time back and costs the user no wait.
      const formerly = danmakuAt
      if (isDanmaku)
        danmakuAt = performance.now()
      try {
        const { number, message } = await send(isDanmaku ? SAYS.danmaku : SAYS.chat, content)
        // The user's own line comes from the answer and keeps his name, even where the anchor
        // himself is speaking.
        take(message, visit.me.id, number, true)
        return true
      }
      catch (error) {
        danmakuAt = formerly
        const why = error instanceof ApiError ? error.message : ''
        if (why === FORBIDDEN_TO_SPEAK)
          toast('你已被禁言~')
        else
          hint_text(why || '发送失败，请重试')
        return false
      }
    },
    /** Anchor, managers and members of the two platforms */
    mayCryOut(): boolean {
      // Read inside an effect when the stay begins, so `canSendDanmaku` follows if the membership
      // or the manager's role changes.
      const { kvt_vip_user, qv_vip } = useRoot()
      return isAnchor || state.isManager || Number(kvt_vip_user.autoDays) > 0 || !!qv_vip?.flag
    },
  } satisfies Partial<Room> & Record<string, unknown>
}

export type Talk = ReturnType<typeof talkIn>
