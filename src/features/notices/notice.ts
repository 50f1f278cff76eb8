import type { DisturbRow, NewMessage } from '@/data/types'
import type { Notice } from '@/platform/notices'
import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { splitText } from '@/common/texts/text'
import { labelOf } from '@/data/content/lastMessage'
import { getMessageNameAlias, glance } from '@/data/messages/messageRow'
import { knownName } from '@/data/people/authors'
import { findGroup } from '@/data/people/groups'
import { isMissed, readNames } from '@/features/calls/records'
import { FORMAT, listedAs } from '@/wire/formats'
import { ACTION, packetIs } from '@/wire/packets'

const LONGEST = 300
const USER = 1
const GROUP = 2
const OFFICIAL = 4

/** Which row of the muted silences an action; robots and calls of several always sound. */
const MUTED_BY: Record<string, number> = {
  [ACTION.message]: USER,
  [ACTION.groupMessage]: GROUP,
  [ACTION.officialMessage]: OFFICIAL,
  [ACTION.voiceCall]: USER,
  [ACTION.videoCall]: USER,
}

const CALLS: Record<string, { kind: string, ofSeveral?: boolean }> = {
  [ACTION.voiceCall]: { kind: '音频' },
  [ACTION.videoCall]: { kind: '视频' },
  [ACTION.groupVoiceCall]: { kind: '音频', ofSeveral: true },
  [ACTION.groupVideoCall]: { kind: '视频', ofSeveral: true },
}

/** What the list of chats says of a message, in letters alone; of robots and places a notice says less. */
function lineOf(message: NewMessage): string {
  if (message.action === ACTION.robotMessage)
    return '[机器人消息]'
  if (message.format === FORMAT.place)
    return listedAs(message.format)!
  const pieces = splitText(labelOf(message).slice(0, LONGEST))
  return pieces.map((piece) => {
    if (piece.kind === 'break')
      return ' '
    return piece.kind === 'face' ? piece.code.replace(/\{(.*)\}/, '[$1]') : piece.text
  }).join('').replaceAll('\u00A0\u00A0', '')
}

const isMessage = packetIs('message', 'groupMessage', 'robotMessage')

async function wordsOf(packet: SocketPacket): Promise<Pick<Notice, 'title' | 'text'> | undefined> {
  const { action, sender, content } = packet
  const call = CALLS[action]
  if (call && isMissed(packet))
    return undefined
  if (call?.ofSeveral)
    return { title: `${call.kind}会议`, text: `您收到来自${readNames(content)[String(sender)] ?? ''} ${call.kind}会议` }
  if (action === ACTION.officialMessage)
    return { title: '公众号消息', text: '您收到一条公众号消息' }
  if (!call && !isMessage(packet))
    return undefined

  const message = glance(packet)
  const { alias, name, titleObj } = await getMessageNameAlias(packet)
  const author = knownName(message) || alias || name || titleObj.name || ''
  if (call)
    return { title: `${call.kind}通话`, text: `您收到来自${author} ${call.kind} 通话 ` }
  if (action === ACTION.message)
    return { title: author, text: lineOf(message) }
  return { title: (await findGroup(sender))?.name ?? '', text: `${author}：${lineOf(message)}` }
}

/** What a packet tells somebody who isn't looking; nothing when it is no news, or comes from whom the user has muted. */
export async function noticeOf(packet: SocketPacket, muted: Pick<DisturbRow, 'targetId' | 'type'>[]): Promise<Notice | undefined> {
  const { action, sender } = packet
  if (muted.some(({ targetId, type }) => type === MUTED_BY[action] && sameId(targetId, sender)))
    return undefined
  const words = await wordsOf(packet)
  // Robots speak in the chat of their group.
  return words && { ...words, payload: { type: action === ACTION.robotMessage ? ACTION.groupMessage : action, id: String(sender) } }
}
