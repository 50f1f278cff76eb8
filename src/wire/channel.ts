import type { SocketPacket } from './packet'

/**
 * The channel is one WebSocket that carries JSON texts. The app binds it to its sign-in; from then on
 * it receives packets. All that it has to say to others goes to the server's endpoints.
 */
export type Said
  /** The token names the user and the device. What comes from then on is told at once; what came before waits in the backlog, all but the most urgent. */
  = | { say: 'bind', token: string }
    | { say: 'beat' }
  /** Confirms a packet that the channel itself confirms. */
    | { say: 'got', id: number, action: string }
  /** The group call that the user is in; empty when idle. */
    | { say: 'tag', tag: string }

/** The answer to a `bind` is the first packet: `key` "client_bind" with a `code`. */
export type Heard = SocketPacket | { beat: true }

export const BOUND = '200'
/** The token is no longer valid. */
export const REFUSED = '401'
