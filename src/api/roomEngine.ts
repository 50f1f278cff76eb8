import type { Id } from '@/common/ids'
import type { Reader } from '@/common/read'
import { list } from '@/common/read'
import { guestPage, roomEntrance, seatRequest, sentText } from '@/wire/roomEngine'
import { ajax } from './client'

const post = (path: string, data: object) =>
  ajax({ url: `/roomEngine/${path}`, method: 'POST', data, isJson: true, needToken: true, mayBeEmpty: true })
const get = <Of extends Reader>(path: string, reads: Of, params: Record<string, unknown>) =>
  ajax({ url: `/roomEngine/${path}`, params, needToken: true, reads })

/** Succeeds for who is already inside. It is tried again until the user is in or has left: nobody reads of a failure. */
export const enterRoom = (roomId: Id, isHiding?: boolean) =>
  ajax({ url: '/roomEngine/enter', params: { roomId, isHiding: isHiding === undefined ? undefined : Number(isHiding) }, needToken: true, quiet: true, reads: roomEntrance })
/** Writes to everybody in the room. `text` is a `LiveGroupMessage`. */
export const textMessage = (roomId: Id, text: string) =>
  ajax({ url: '/roomEngine/text', method: 'POST', data: { roomId, text }, isJson: true, needToken: true, quiet: true, makes: { what: `line in room ${roomId}`, everyTapCounts: true }, reads: sentText })
/** A text that sets something in the room */
export const orderMessage = (roomId: Id, text: string, quiet: boolean) =>
  ajax({ url: '/roomEngine/text', method: 'POST', data: { roomId, text }, isJson: true, needToken: true, quiet, reads: sentText })

export const mobTakeSeat = (roomId: Id) => post('seat/apply', { roomId })
export const takeUserOnSeatByAdmin = (roomId: Id, userId: Id) => post('seat/invite', { roomId, userId })
export const responseRemoteRequest = (roomId: Id, requestId: string, agree: boolean) => post('seat/respond', { roomId, requestId, agree })
export const leaveSeat = (roomId: Id) => post('seat/leave', { roomId })
export const kickUserOffSeatByAdmin = (roomId: Id, userId: Id) => post('seat/kick', { roomId, userId })
export const getSeatApplicationList = (roomId: Id) => get('seat/applications', list(seatRequest), { roomId })
export const getUserList = (roomId: Id, nextSequence = 0) => get('guests', guestPage, { roomId, nextSequence })
export const kickRemoteUserOutOfRoom = (roomId: Id, userId: Id) => post('kick', { roomId, userId })
