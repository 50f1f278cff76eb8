import type { Id } from '@/common/ids'
import type { Schema } from '@/common/schema'
import { list } from '@/common/schema'
import { guestPage, roomEntrance, seatRequest, sentText } from '@/wire/roomEngine'
import { ajax } from './client'

const postToEngine = (path: string, data: object) =>
  ajax({ url: `/roomEngine/${path}`, method: 'POST', data, isJson: true, needToken: true, mayBeEmpty: true })
const getFromEngine = <Of extends Schema>(path: string, reads: Of, params: Record<string, unknown>) =>
  ajax({ url: `/roomEngine/${path}`, params, needToken: true, reads })

/**
 * Enters a live room; succeeds again if the user is inside already. Errors aren't shown, because the caller retries.
 */
export const enterRoom = (roomId: Id, isHiding?: boolean) =>
  ajax({ url: '/roomEngine/enter', params: { roomId, isHiding: isHiding === undefined ? undefined : Number(isHiding) }, needToken: true, quiet: true, reads: roomEntrance })
/** Sends a `LiveGroupMessage` to everyone in the room. */
export const textMessage = (roomId: Id, text: string) =>
  ajax({ url: '/roomEngine/text', method: 'POST', data: { roomId, text }, isJson: true, needToken: true, quiet: true, makes: { what: `line in room ${roomId}`, everyTapCounts: true }, reads: sentText })
/**
 * Sends a command to everybody in the room, such as muting a guest. Unlike a chat message, it may be repeated without
 * harm.
 */
export const sendCommandToWholeRoom = (roomId: Id, text: string, quiet: boolean) =>
  ajax({ url: '/roomEngine/text', method: 'POST', data: { roomId, text }, isJson: true, needToken: true, quiet, reads: sentText })

export const mobTakeSeat = (roomId: Id) => postToEngine('seat/apply', { roomId })
export const takeUserOnSeatByAdmin = (roomId: Id, userId: Id) => postToEngine('seat/invite', { roomId, userId })
export const responseRemoteRequest = (roomId: Id, requestId: string, agree: boolean) => postToEngine('seat/respond', { roomId, requestId, agree })
export const leaveSeat = (roomId: Id) => postToEngine('seat/leave', { roomId })
export const kickUserOffSeatByAdmin = (roomId: Id, userId: Id) => postToEngine('seat/kick', { roomId, userId })
export const getSeatApplicationList = (roomId: Id) => getFromEngine('seat/applications', list(seatRequest), { roomId })
export const getUserList = (roomId: Id, nextSequence = 0) => getFromEngine('guests', guestPage, { roomId, nextSequence })
export const kickRemoteUserOutOfRoom = (roomId: Id, userId: Id) => postToEngine('kick', { roomId, userId })
