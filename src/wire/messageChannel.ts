import type { SocketPacket } from './packet'

/**
 * What the app sends on the message channel, a WebSocket with JSON texts. After `bind`, the app receives packets on it.
 * Almost everything else is sent to HTTP endpoints.
 */
export type ClientMessage
  /**
   * The first message: its token identifies user and device. The server then sends new packets as they arrive. Older
   * ones must be fetched as the backlog, except urgent ones.
   */
  = | { say: 'bind', token: string }
    | { say: 'beat' }
  /** Confirms a received packet, if its kind is confirmed on the message channel instead of over HTTP */
    | { say: 'got', id: number, action: string }
  /** Reports which group call the user is in; empty for none */
    | { say: 'tag', tag: string }

/**
 * What the server sends on the message channel. The first message answers `bind`: its `key` is "client_bind", and its
 * `code` says whether the token is valid.
 */
export type ServerMessage = SocketPacket | { beat: true }

export const BIND_ACCEPTED = '200'
/** The answer to `bind` if the token is no longer valid */
export const BIND_REFUSED = '401'
