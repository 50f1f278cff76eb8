import type { Id } from '@/common/ids'
import type { ForwardRequest, MessageContent, SentMessageReply } from '@/wire/message'
import { sameId } from '@/common/ids'
import { flag, id, list, text } from '@/common/schema'
import { forwarded, groupStatusRecord, messageReaders, offlineMessages, packets } from '@/wire/message'
import { uploadedFile } from '@/wire/upload'
import { ajax } from './client'

const post = (url: string, data: object = {}, quiet = false) => ajax({ url, method: 'POST', data, isJson: true, needToken: true, quiet })
const fetchReaders = (url: string, params: Record<string, unknown>) => ajax({ url, params, reads: messageReaders, needToken: true })

/** Options for one attempt to send a message */
interface AttemptOptions {
  signal?: AbortSignal
  /** Hides connection errors, because the caller retries. */
  callerRetries?: boolean
}

const sendMessage = (url: string, letter: MessageContent, attempt: AttemptOptions) =>
  ajax({ reads: id, url, method: 'POST', data: letter, isJson: true, needToken: true, ...attempt }) as Promise<SentMessageReply>
export const sendMsg = (letter: MessageContent & { uid: Id }, attempt: AttemptOptions = {}) => sendMessage('/message', letter, attempt)
export const sendGroupMsg = (letter: MessageContent & { groupId: Id }, attempt: AttemptOptions = {}) => sendMessage('/message/group', letter, attempt)

export const messageForward = (request: ForwardRequest) => ajax({ reads: list(forwarded), url: '/message/forward', method: 'POST', data: request, isJson: true, needToken: true, makes: request.uuid && `forwarded message ${request.uuid}` })

/** Tells the server which messages of a friend the user has read. Errors aren't shown. */
export const readeds = (receipt: { idList: Id[], uid: Id }) => post('/message/read', receipt, true)
/** Tells the server which messages of a group the user has read; `content` maps each author to message ids. */
export const readedsGroup = (receipt: { groupId: Id, content: Record<string, Id[]> }) => post('/message/read/group', receipt, true)

const PAGE_SIZE = 20
export const groupMessageRead = (messageId: Id, currentPage: number) => fetchReaders('/groupMessageRead/readList', { messageId, currentPage, size: PAGE_SIZE })
export const groupMessageNoRead = (groupId: Id, messageId: Id, currentPage: number) =>
  fetchReaders('/groupMessageRead/noReadList', { groupId, messageId, currentPage, size: PAGE_SIZE })

/** Fetches messages of a chat from the server, newest first; with `fromId`, only those older than that message. */
export const getp2pMessage = (userId: Id, fromId?: Id, quiet = false) => ajax({ reads: packets, url: '/message/lookup/p2p', params: { id: userId, fromId }, needToken: true, quiet })
export const getGroupMessage = (groupId: Id, fromId?: Id, quiet = false) => ajax({ reads: packets, url: '/message/lookup/group', params: { id: groupId, fromId }, needToken: true, quiet })

/** Recalls a message for everybody in the chat. */
export async function revokeMsg(messageId: Id, action: Id, chat: { type: string, id: Id }): Promise<void> {
  const lookUp = chat.type === 'group' ? getGroupMessage : getp2pMessage
  const isDone = async () => !(await lookUp(chat.id, Number(messageId) + 1, true)).data.some(packet => sameId(packet.id, messageId))
  if (messageId)
    await ajax({ url: `/message/revoke/${messageId}`, method: 'DELETE', params: { action }, needToken: true, isDone })
}

/** Shows the other user that a message is being typed. */
export const entering = (uid: Id) => ajax({ url: '/message/typing', method: 'POST', data: { uid }, needToken: true, quiet: true })

const stored = { method: 'POST', needToken: true, reads: uploadedFile } as const
/** Stores a file on the server under the given name. `upLoad` and `uploadFile` send it as a data URL within JSON. */
export const upLoads = (bucket: string, name: string, file: Blob, progressBack?: (share: number) => void) =>
  ajax({ ...stored, url: `/file/${bucket}/${name}`, file, progressBack })
export const upLoad = (bucket: string, name: string, file: string) =>
  ajax({ ...stored, url: `/file/${bucket}/${name}`, data: { file }, isJson: true })
export const uploadFile = (bucket: string, name: string, file: string, progressBack?: (share: number) => void) =>
  ajax({ ...stored, url: `/file/base64/${bucket}/${name}`, data: { file }, isJson: true, progressBack })

export const userIsForbidden = (fid: Id) => ajax({ reads: flag, url: '/user/userIsForbidden/', params: { fid }, needToken: true, quiet: true })

export const groupStatus = (groupId: Id) => ajax({ reads: groupStatusRecord, url: '/group/groupStatus', params: { groupId }, needToken: true, quiet: true })

/** Converts a voice message to text; returns no data if no words were recognised. */
export const voiceTransitionText = (messageId: Id, messageType: Id) =>
  ajax({ reads: text, url: '/message/voiceTransitionText', method: 'POST', data: { messageId, messageType }, isJson: true, needToken: true, mayBeEmpty: true })

/** Confirms to the server that a packet has arrived, so that it isn't delivered again. */
export async function received(packetId: Id | undefined, action: Id, signal?: AbortSignal): Promise<void> {
  if (packetId)
    await ajax({ url: `/message/receive/${packetId}`, method: 'POST', params: { action }, isJson: true, needToken: true, quiet: true, signal })
}

/**
 * Fetches the next packets for this device, oldest first. `after` is the `until` of the previous batch. Some servers
 * return everything at once.
 */
export const getOffline = (batch: { after?: number, most: number }, signal?: AbortSignal) =>
  ajax({ reads: offlineMessages, url: '/message/lookup/offlineNew', params: batch, isJson: true, needToken: true, quiet: true, mayBeEmpty: true, signal })

/**
 * Confirms to the server that packets have arrived: all up to the id `until`, or else all that were fetched. Later
 * packets stay on the server.
 */
export const receivedAll = (until?: number) => post('/message/receive/all', { until }, true)
