import type { ClientMessage, ServerMessage } from '@/wire/messageChannel'
import type { SocketPacket } from '@/wire/packet'
import { tryParseJson } from '@/common/json'
import { BIND_ACCEPTED, BIND_REFUSED } from '@/wire/messageChannel'

/** Silence after which the client checks that the connection is alive */
const HEARTBEAT_INTERVAL_MS = 25_000
/** Shortest timeout for a response. On slow connections it is longer. */
const MIN_TIMEOUT_MS = 5000
const MAX_TIMEOUT_MS = 60_000
const INITIAL_RETRY_DELAY_MS = 1000
const MAX_RETRY_DELAY_MS = 30_000

export interface ImSocketOptions {
  url: string
  token: string
  /** Called when the server has accepted the token; packets follow. */
  onBound: () => void
  /** Called when the token is no longer valid. */
  onRefused: () => void
}

/**
 * Keeps one WebSocket open for a signed-in user and reconnects when it is lost. The retry delay doubles with every
 * failure and is random, so that not all phones reconnect in the same second.
 */
export class ImSocketClient {
  private socket?: WebSocket
  private readonly listeners = new Set<(packet: SocketPacket) => void>()
  private resolveConnected!: () => void
  private readonly connected = new Promise<void>(resolve => this.resolveConnected = resolve)
  private isBound = false
  private isClosed = false
  private failures = 0
  private openedAt = 0
  /** How long it took to establish the last connection, which is at least three round trips. Timeouts depend on it. */
  private connectDuration = 0
  /** The only timer: sends a heartbeat, gives up a silent connection, or reconnects. */
  private timer?: ReturnType<typeof setTimeout>
  private tag = ''

  constructor(private readonly options: ImSocketOptions) {
    this.open()
  }

  /** Resolves once the first connection is established. */
  getState(): Promise<void> {
    return this.connected
  }

  on(_every: '*', listener: (packet: SocketPacket) => void): void {
    this.listeners.add(listener)
  }

  /** Reconnects if the connection is lost or doesn't respond to a heartbeat. Called when the app comes to the front. */
  reconnectIfLost(): void {
    if (this.isClosed)
      return
    this.failures = 0
    if (this.isBound)
      this.sendHeartbeat()
    else
      this.open()
  }

  /** Reconnects after a change of network, which makes the old connection useless. */
  reconnect(): void {
    if (this.isClosed)
      return
    this.failures = 0
    this.open()
  }

  /**
   * Sends a message; without a connection, it is dropped. The connection to live rooms has other messages than
   * `ClientMessage`.
   */
  send(message: ClientMessage | object): void {
    if (this.socket?.readyState === WebSocket.OPEN)
      this.socket.send(JSON.stringify(message))
  }

  /** Tells the server which group call the user is in, also after reconnecting. */
  sendBufferTag(tag: string): void {
    this.tag = tag
    this.send({ say: 'tag', tag })
  }

  close(): void {
    this.isClosed = true
    clearTimeout(this.timer)
    this.closeSocket()
  }

  private setTimer(ms: number, work: () => void): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(work, ms)
  }

  private closeSocket(): void {
    const { socket } = this
    this.socket = undefined
    this.isBound = false
    socket?.close()
  }

  private open(): void {
    this.closeSocket()
    const socket = new WebSocket(this.options.url)
    this.socket = socket
    this.openedAt = performance.now()
    this.setTimer(Math.min(Math.max(MIN_TIMEOUT_MS, 2 * this.connectDuration) * 2 ** this.failures, MAX_TIMEOUT_MS), () => this.scheduleReconnect())
    const isCurrent = () => socket === this.socket
    socket.onopen = () => isCurrent() && this.send({ say: 'bind', token: this.options.token })
    socket.onmessage = ({ data }) => isCurrent() && this.receive(tryParseJson<ServerMessage>(data))
    socket.onclose = () => isCurrent() && this.scheduleReconnect()
    // An error event is always followed by a close event, which makes the client reconnect.
    socket.onerror = () => {}
  }

  private scheduleReconnect(): void {
    this.closeSocket()
    const pause = Math.min(INITIAL_RETRY_DELAY_MS * 2 ** this.failures++, MAX_RETRY_DELAY_MS)
    this.setTimer(pause * (0.5 + Math.random() / 2), () => this.open())
  }

  private sendHeartbeat(): void {
    this.send({ say: 'beat' })
    this.setTimer(Math.max(MIN_TIMEOUT_MS, this.connectDuration), () => this.scheduleReconnect())
  }

  private receive(message: ServerMessage | undefined): void {
    if (this.isBound)
      this.setTimer(HEARTBEAT_INTERVAL_MS, () => this.sendHeartbeat())
    if (!message || 'beat' in message)
      return
    if (message.key === 'client_bind')
      this.handleBindReply(message.code)
    this.listeners.forEach(listener => listener(message))
  }

  private handleBindReply(code: string | undefined): void {
    if (code === BIND_REFUSED) {
      this.close()
      return this.options.onRefused()
    }
    if (code !== BIND_ACCEPTED)
      return this.scheduleReconnect()
    this.isBound = true
    this.failures = 0
    this.connectDuration = performance.now() - this.openedAt
    this.setTimer(HEARTBEAT_INTERVAL_MS, () => this.sendHeartbeat())
    if (this.tag)
      this.sendBufferTag(this.tag)
    this.resolveConnected()
    this.options.onBound()
  }
}
