/*
 * Keeps the chat lines of one live room and sends the user's messages. Received, sent and locally
 * created lines all go through `add` into `newLines`; a timer calls `flush`, which merges them
 * into the sorted `state.lines` and releases one waiting danmaku. `sendMessage` checks the text,
 * waits for the server and adds the line under the number from its answer, so that it is sorted
 * like received messages.
 */
import type { Room, RoomMessage } from '../room'
import type { LiveSessionContext } from './context'
import type { LiveGroupMessage } from '@/wire/roomEngine'
import { ApiError } from '@/api/client'
import { sendCommandToWholeRoom, textMessage } from '@/api/roomEngine'
import { sameId } from '@/common/ids'
import { tryParseJson } from '@/common/json'
import { tryParseWithSchema } from '@/common/schema'
import { decodeEntities } from '@/common/texts/entities'
import { serverNow } from '@/common/time/serverTime'
import { hint_text, toast } from '@/frame/overlays'
import { useRoot } from '@/store/root'
import { BANNED_FROM_CHAT, DANMAKU_INTERVAL_MS, liveGroupMessage, MAX_DANMAKU_LENGTH, ROOM_MESSAGE_TYPE } from '@/wire/roomEngine'

const NOTICE = '本平台提倡绿色健康直播，严谨在平台内出现诱导未成年人送礼打赏、诈骗、赌博、非法转移财产、低俗色情、吸烟酗酒、人身伤害等不当行为，若有违反，平台有权对您采取包括暂停支付收益、冻结或封禁账号等措施，同时向相关部门依法追究您的法律责任。如因此给平台造成损失，有权向您全额追偿!'
export const MAX_CHAT_LINES = 150
const UPDATE_INTERVAL_MS = 1000
/** At most this many danmaku wait to be displayed. When more arrive, the oldest are dropped. */
const MAX_WAITING_DANMAKU = 20

interface SortableLine {
  line: RoomMessage
  /** The message's number from the server, so that everybody sees the same order; for gifts, the time */
  order: number
}

export type NewRoomMessage = Omit<RoomMessage, 'key'>

/** Creates the chat of a live session: new lines appear once a second, newest first, and danmaku one at a time. */
export function createRoomChat(context: LiveSessionContext) {
  const { id, isAnchor, state, effects } = context
  let visibleLines: SortableLine[] = []
  let newLines: SortableLine[] = []
  const danmaku: RoomMessage[] = []
  let lastKey = 0
  let lastOrder = 0
  let isClear = false
  let lastDanmakuAt = -Infinity

  // Without an `order`, the line goes above everything added so far: it gets the server's time, or
  // the highest order yet if that is greater. The increasing key then separates lines of equal
  // order.
  function add(message: NewRoomMessage, order = Math.max(lastOrder, serverNow())): RoomMessage {
    const line = { ...message, key: ++lastKey }
    lastOrder = Math.max(lastOrder, order)
    newLines.push({ line, order })
    return line
  }

  function flush() {
    if (newLines.length) {
      // Sorts by order and then by key, both descending: orders 7, 9, 9 with keys 1, 2, 3 are
      // displayed as keys 3, 2, 1. Sorting old and new lines together puts a late message in its
      // proper place; what exceeds the limit is cut off at the low end.
      visibleLines = [...visibleLines, ...newLines].sort((one, other) => other.order - one.order || other.line.key - one.line.key).slice(0, MAX_CHAT_LINES)
      newLines = []
      state.lines = visibleLines.map(({ line }) => line)
    }
    // While the screen is clear, danmaku stay in the queue, within the limit that `addMessage`
    // applies, and continue afterwards.
    if (!isClear && danmaku.length)
      effects.emit('danmaku', danmaku.shift()!)
  }

  // Viewers see the anchor's messages under a general title, but the user's own messages keep
  // their name.
  function addMessage({ type, content, name, isSuper, grade, symbol }: LiveGroupMessage, from: number, order: number, isOwn: boolean) {
    const isDanmaku = type === ROOM_MESSAGE_TYPE.danmaku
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
      // With 21 waiting, this removes the first. Below the limit the count is negative, and
      // `splice` removes nothing.
      danmaku.splice(0, danmaku.length - MAX_WAITING_DANMAKU)
    }
  }

  // `more` comes last, so a command can replace any of the default fields.
  const compose = (type: number, content: string, more: Partial<LiveGroupMessage> = {}) =>
    ({ roomId: String(id), type, content, name: context.me.name || '匿名用户', id: context.me.id, isSuper: state.isSuper, ...more })

  async function send(type: number, content: string): Promise<{ number: number, message: LiveGroupMessage }> {
    const message = compose(type, content)
    const { data } = await textMessage(id, JSON.stringify(message))
    // Prefers the text returned by the server and falls back to the composed message if that can't
    // be parsed. The `!` relies on `compose` producing what the schema accepts.
    return { number: data.number, message: tryParseWithSchema(liveGroupMessage, tryParseJson(data.text)) ?? tryParseWithSchema(liveGroupMessage, message)! }
  }

  function ensureDanmakuAllowed(text: string): boolean {
    // The first reason that applies is shown. `lastDanmakuAt` starts at -Infinity, so the first
    // danmaku is never too early.
    const refusal = !state.canSendDanmaku
      ? '只有管理员和Orvane会员才能发弹幕'
      : text.length > MAX_DANMAKU_LENGTH
        ? '弹幕内容不能超过10个字'
        : performance.now() - lastDanmakuAt < DANMAKU_INTERVAL_MS && '弹幕只能10秒发一次哦~'
    if (refusal)
      toast(refusal)
    return !refusal
  }

  // Order 0 keeps the notice below lines of higher order, and the direct `flush` shows it without
  // waiting for the timer.
  add({ kind: 'notice', name: '', content: NOTICE, isSuper: false }, 0)
  flush()
  context.every(UPDATE_INTERVAL_MS, flush)

  return {
    add,
    /**
     * Sends a command to everybody in the room, for example to mute one of them. Shows why it failed, unless `quiet`.
     */
    async sendCommand(type: number, content: string, more: Partial<LiveGroupMessage> = {}, quiet = false): Promise<void> {
      await sendCommandToWholeRoom(id, JSON.stringify(compose(type, content, more)), quiet)
    },
    // Only the anchor can change the direction: content that converts to 0 gives 0, anything else
    // 1. Other types are ignored.
    receive(from: number, order: number, text: string) {
      const message = tryParseWithSchema(liveGroupMessage, tryParseJson(text))
      if (!message || !sameId(message.roomId, id))
        return
      if (message.type === ROOM_MESSAGE_TYPE.chat || message.type === ROOM_MESSAGE_TYPE.danmaku)
        addMessage(message, from, order, false)
      else if (message.type === ROOM_MESSAGE_TYPE.direction && sameId(from, id))
        state.direction = Number(message.content) === 0 ? 0 : 1
    },
    clearScreen: (clear: boolean) => void (isClear = clear),
    async sendMessage(text: string, isDanmaku = false) {
      const content = text.trim()
      if (!content)
        toast('内容不能为空')
      if (!content || (isDanmaku && !ensureDanmakuAllowed(content)))
        return false
      // The time is set before the request, so that a second danmaku is refused while the first is
      // on its way. If sending fails, the earlier time returns and the user can retry without
      // waiting.
      const previousDanmakuAt = lastDanmakuAt
      if (isDanmaku)
        lastDanmakuAt = performance.now()
      try {
        const { number, message } = await send(isDanmaku ? ROOM_MESSAGE_TYPE.danmaku : ROOM_MESSAGE_TYPE.chat, content)
        addMessage(message, context.me.id, number, true)
        return true
      }
      catch (error) {
        lastDanmakuAt = previousDanmakuAt
        const why = error instanceof ApiError ? error.message : ''
        if (why === BANNED_FROM_CHAT)
          toast('你已被禁言~')
        else
          hint_text(why || '发送失败，请重试')
        return false
      }
    },
    /** Whether the user may send danmaku: only the anchor, managers and paying members ("Orvane会员", "Daresk会员") can. */
    canSendDanmaku(): boolean {
      // `joinLiveRoom` calls this in a `watchEffect`, so `state.canSendDanmaku` follows when the
      // user becomes a manager or stops being one.
      const { kvt_vip_user, qv_vip } = useRoot()
      return isAnchor || state.isManager || Number(kvt_vip_user.autoDays) > 0 || !!qv_vip?.flag
    },
  } satisfies Partial<Room> & Record<string, unknown>
}

export type RoomChat = ReturnType<typeof createRoomChat>
