import type { DisturbRow, NewMessage } from '@/data/types'
import type { SystemNotification } from '@/platform/notifications'
import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { splitByEmojisAndLinks } from '@/common/texts/splitByEmojisAndLinks'
import { convertMessageToText } from '@/data/content/preview'
import { createTemporaryReceivedRow, getMessageNameAlias } from '@/data/messages/messageRow'
import { findSavedAuthorName } from '@/data/people/authors'
import { findGroup } from '@/data/people/groups'
import { isMissedInvitation, parseMemberNamesById } from '@/features/calls/callRecords'
import { chatListLabelOf, FORMAT } from '@/wire/formats'
import { ACTION, createPacketMatcher } from '@/wire/packets'

const MAX_LENGTH = 300
const USER = 1
const GROUP = 2
const OFFICIAL = 4

/**
 * The type of the chats whose muting silences a packet, by the packet's action. Robots and group calls can't be muted.
 */
const MUTE_TYPE_OF: Record<string, number> = {
  [ACTION.message]: USER,
  [ACTION.groupMessage]: GROUP,
  [ACTION.officialMessage]: OFFICIAL,
  [ACTION.voiceCall]: USER,
  [ACTION.videoCall]: USER,
}

const CALLS: Record<string, { kind: string, isGroupCall?: boolean }> = {
  [ACTION.voiceCall]: { kind: '音频' },
  [ACTION.videoCall]: { kind: '视频' },
  [ACTION.groupVoiceCall]: { kind: '音频', isGroupCall: true },
  [ACTION.groupVideoCall]: { kind: '视频', isGroupCall: true },
}

/**
 * Returns a message's text for its notification, with the names of emojis instead of their pictures. For messages from
 * robots and for places, only says what they are.
 */
function previewText(message: NewMessage): string {
  if (message.action === ACTION.robotMessage)
    return '[机器人消息]'
  if (message.format === FORMAT.place)
    return chatListLabelOf(message.format)!
  const pieces = splitByEmojisAndLinks(convertMessageToText(message).slice(0, MAX_LENGTH))
  return pieces.map((piece) => {
    if (piece.kind === 'break')
      return ' '
    return piece.kind === 'face' ? piece.code.replace(/\{(.*)\}/, '[$1]') : piece.text
  }).join('').replaceAll('\u00A0\u00A0', '')
}

const isMessage = createPacketMatcher('message', 'groupMessage', 'robotMessage')

async function createText(packet: SocketPacket): Promise<Pick<SystemNotification, 'title' | 'text'> | undefined> {
  const { action, sender, content } = packet
  const call = CALLS[action]
  if (call && isMissedInvitation(packet))
    return undefined
  if (call?.isGroupCall)
    return { title: `${call.kind}会议`, text: `您收到来自${parseMemberNamesById(content)[String(sender)] ?? ''} ${call.kind}会议` }
  if (action === ACTION.officialMessage)
    return { title: '公众号消息', text: '您收到一条公众号消息' }
  if (!call && !isMessage(packet))
    return undefined

  const message = createTemporaryReceivedRow(packet)
  const { alias, name, titleObj } = await getMessageNameAlias(packet)
  const author = findSavedAuthorName(message) || alias || name || titleObj.name || ''
  if (call)
    return { title: `${call.kind}通话`, text: `您收到来自${author} ${call.kind} 通话 ` }
  if (action === ACTION.message)
    return { title: author, text: previewText(message) }
  return { title: (await findGroup(sender))?.name ?? '', text: `${author}：${previewText(message)}` }
}

/**
 * Returns the notification for a packet that has arrived while the app is in the background; undefined if this kind of
 * packet needs none, or the user has muted the sender or group.
 */
export async function createPacketNotification(packet: SocketPacket, muted: Pick<DisturbRow, 'targetId' | 'type'>[]): Promise<SystemNotification | undefined> {
  const { action, sender } = packet
  if (muted.some(({ targetId, type }) => type === MUTE_TYPE_OF[action] && sameId(targetId, sender)))
    return undefined
  const texts = await createText(packet)
  // Robots write in groups: tapping the notification opens the group.
  return texts && { ...texts, payload: { type: action === ACTION.robotMessage ? ACTION.groupMessage : action, id: String(sender) } }
}
