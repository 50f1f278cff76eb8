import type { Id } from '@/common/ids'
import type { ForwardRequest, Letter, Sent } from '@/wire/message'
import { sameId } from '@/common/ids'
import { flag, id, list, text } from '@/common/read'
import { forwarded, offlineMessages, packets, readers, groupStatus as statusOfGroup } from '@/wire/message'
import { uploadedFile } from '@/wire/upload'
import { ajax } from './client'

const post = (url: string, data: object = {}, quiet = false) => ajax({ url, method: 'POST', data, isJson: true, needToken: true, quiet })
const readersOf = (url: string, params: Record<string, unknown>) => ajax({ url, params, reads: readers, needToken: true })

/** Those who bring a message to the server try more than once. */
interface Attempt {
  signal?: AbortSignal
  /** A lost connection is no news: the next try follows. */
  patient?: boolean
}

const write = (url: string, letter: Letter, attempt: Attempt) =>
  ajax({ reads: id, url, method: 'POST', data: letter, isJson: true, needToken: true, ...attempt }) as Promise<Sent>
export const sendMsg = (letter: Letter & { uid: Id }, attempt: Attempt = {}) => write('/message', letter, attempt)
export const sendGroupMsg = (letter: Letter & { groupId: Id }, attempt: Attempt = {}) => write('/message/group', letter, attempt)

export const messageForward = (request: ForwardRequest) => ajax({ reads: list(forwarded), url: '/message/forward', method: 'POST', data: request, isJson: true, needToken: true, makes: request.uuid && `forwarded message ${request.uuid}` })

/** Read receipts: nobody waits for them or hears of their failure. */
export const readeds = (receipt: { idList: Id[], uid: Id }) => post('/message/read', receipt, true)
/** `content` maps each author to the ids of that author's messages. */
export const readedsGroup = (receipt: { groupId: Id, content: Record<string, Id[]> }) => post('/message/read/group', receipt, true)

const PAGE = 20
export const groupMessageRead = (messageId: Id, currentPage: number) => readersOf('/groupMessageRead/readList', { messageId, currentPage, size: PAGE })
export const groupMessageNoRead = (groupId: Id, messageId: Id, currentPage: number) =>
  readersOf('/groupMessageRead/noReadList', { groupId, messageId, currentPage, size: PAGE })

/** What the server keeps of a chat, newest first, from before `fromId` */
export const getp2pMessage = (id: Id, fromId?: Id, quiet = false) => ajax({ reads: packets, url: '/message/lookup/p2p', params: { id, fromId }, needToken: true, quiet })
export const getGroupMessage = (id: Id, fromId?: Id, quiet = false) => ajax({ reads: packets, url: '/message/lookup/group', params: { id, fromId }, needToken: true, quiet })

/** Takes back a message of a chat. */
export async function revokeMsg(id: Id, action: Id, chat: { type: string, id: Id }): Promise<void> {
  const lookUp = chat.type === 'group' ? getGroupMessage : getp2pMessage
  const isDone = async () => !(await lookUp(chat.id, Number(id) + 1, true)).data.some(packet => sameId(packet.id, id))
  if (id)
    await ajax({ url: `/message/revoke/${id}`, method: 'DELETE', params: { action }, needToken: true, isDone })
}

/** Tells a user that a message for them is being typed. */
export const entering = (uid: Id) => ajax({ url: '/message/typing', method: 'POST', data: { uid }, needToken: true, quiet: true })

const stored = { method: 'POST', needToken: true, reads: uploadedFile } as const
/** Stores a file under the given name. `upLoad` and `uploadFile` send it inside JSON, as a text that begins with "data:". */
export const upLoads = (bucket: string, name: string, file: Blob, progressBack?: (share: number) => void) =>
  ajax({ ...stored, url: `/file/${bucket}/${name}`, file, progressBack })
export const upLoad = (bucket: string, name: string, file: string) =>
  ajax({ ...stored, url: `/file/${bucket}/${name}`, data: { file }, isJson: true })
export const uploadFile = (bucket: string, name: string, file: string, progressBack?: (share: number) => void) =>
  ajax({ ...stored, url: `/file/base64/${bucket}/${name}`, data: { file }, isJson: true, progressBack })

export const userIsForbidden = (fid: Id) => ajax({ reads: flag, url: '/user/userIsForbidden/', params: { fid }, needToken: true, quiet: true })

export const groupStatus = (groupId: Id) => ajax({ reads: statusOfGroup, url: '/group/groupStatus', params: { groupId }, needToken: true, quiet: true })

/** Nothing where no words were recognised */
export const voiceTransitionText = (messageId: Id, messageType: Id) =>
  ajax({ reads: text, url: '/message/voiceTransitionText', method: 'POST', data: { messageId, messageType }, isJson: true, needToken: true, mayBeEmpty: true })

/** Confirms one packet. */
export async function received(id: Id | undefined, action: Id, signal?: AbortSignal): Promise<void> {
  if (id)
    await ajax({ url: `/message/receive/${id}`, method: 'POST', params: { action }, isJson: true, needToken: true, quiet: true, signal })
}

/** What waits for this device, oldest first: at most so many, from behind the piece that was named `after`. Not every server knows pieces. */
export const getOffline = (piece: { after?: number, most: number }, signal?: AbortSignal) =>
  ajax({ reads: offlineMessages, url: '/message/lookup/offlineNew', params: piece, isJson: true, needToken: true, quiet: true, mayBeEmpty: true, signal })

/** Confirms a backlog. What has come since then waits on. */
export const receivedAll = (until?: number) => post('/message/receive/all', { until }, true)
