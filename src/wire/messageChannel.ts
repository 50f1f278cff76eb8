import type { SocketPacket } from './packet'

/**
 * The message channel is a WebSocket with JSON texts. After binding it to a sign-in with a token, the app receives
 * packets. Everything else is sent to HTTP endpoints.
 */
export type ClientMessage
  /** The token identifies user and device. New packets follow immediately; older ones stay in the backlog, except urgent ones. */
  = | { say: 'bind', token: string }
    | { say: 'beat' }
  /** Confirms a packet that isn't confirmed over HTTP. */
    | { say: 'got', id: number, action: string }
  /** The user's current group call; empty if there is none */
    | { say: 'tag', tag: string }

/** The first message is the reply to `bind`, with the `key` "client_bind" and a `code`. */
export type ServerMessage = SocketPacket | { beat: true }

export const BIND_ACCEPTED = '200'
/** The token is no longer valid. */
export const BIND_REFUSED = '401'
