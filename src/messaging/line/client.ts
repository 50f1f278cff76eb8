import type { Heard, Said } from '@/wire/channel'
import type { SocketPacket } from '@/wire/packet'
import { readJson } from '@/common/json'
import { BOUND, REFUSED } from '@/wire/channel'

/** After so much silence the app asks whether the server is still there. */
const SILENCE_MS = 25_000
/** For an answer; a slow line gets more. */
const LEAST_ANSWER_MS = 5000
const LONGEST_ANSWER_MS = 60_000
const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 30_000

export interface ImSocketOptions {
  url: string
  token: string
  /** The connection stands; packets follow. */
  bound: () => void
  /** The server no longer knows the token. */
  refused: () => void
}

/**
 * One connection at a time for one sign-in, until it is closed. A lost one is replaced after a pause that grows
 * with every failure, as the time does that the next one has. The pause has some chance in it: the phones of a whole
 * city don't come back in the same second.
 */
export class ImSocketClient {
  private socket?: WebSocket
  private readonly listeners = new Set<(packet: SocketPacket) => void>()
  private stand!: () => void
  private readonly standing = new Promise<void>(resolve => this.stand = resolve)
  private isBound = false
  private isClosed = false
  private failures = 0
  private openedAt = 0
  /** What the last connection took until it stood: three times there and back, or more */
  private took = 0
  /** The one timer: it asks for a sign of life, gives up a silent connection, or opens the next one. */
  private next?: ReturnType<typeof setTimeout>
  private tag = ''

  constructor(private readonly options: ImSocketOptions) {
    this.open()
  }

  /** Resolves with the first connection that stands. */
  getState(): Promise<void> {
    return this.standing
  }

  on(_every: '*', listener: (packet: SocketPacket) => void): void {
    this.listeners.add(listener)
  }

  /** Somebody is looking or the network is back: finds out at once whether the connection still stands. */
  wake(): void {
    if (this.isClosed)
      return
    this.failures = 0
    if (this.isBound)
      this.ask()
    else
      this.open()
  }

  /** A connection of the former network won't hear anything again. */
  reopen(): void {
    if (this.isClosed)
      return
    this.failures = 0
    this.open()
  }

  /** On the line to live rooms other things are said than on the channel. */
  say(said: Said | object): void {
    if (this.socket?.readyState === WebSocket.OPEN)
      this.socket.send(JSON.stringify(said))
  }

  /** Tells the server which group call the user is in; a new connection tells it again. */
  sendBufferTag(tag: string): void {
    this.tag = tag
    this.say({ say: 'tag', tag })
  }

  close(): void {
    this.isClosed = true
    clearTimeout(this.next)
    this.leave()
  }

  private after(ms: number, work: () => void): void {
    clearTimeout(this.next)
    this.next = setTimeout(work, ms)
  }

  private leave(): void {
    const { socket } = this
    this.socket = undefined
    this.isBound = false
    socket?.close()
  }

  private open(): void {
    this.leave()
    const socket = new WebSocket(this.options.url)
    this.socket = socket
    this.openedAt = performance.now()
    this.after(Math.min(Math.max(LEAST_ANSWER_MS, 2 * this.took) * 2 ** this.failures, LONGEST_ANSWER_MS), () => this.lost())
    const isCurrent = () => socket === this.socket
    socket.onopen = () => isCurrent() && this.say({ say: 'bind', token: this.options.token })
    socket.onmessage = ({ data }) => isCurrent() && this.hear(readJson<Heard>(data))
    socket.onclose = () => isCurrent() && this.lost()
    // Whatever went wrong, a close follows it.
    socket.onerror = () => {}
  }

  private lost(): void {
    this.leave()
    const pause = Math.min(FIRST_PAUSE_MS * 2 ** this.failures++, LONGEST_PAUSE_MS)
    this.after(pause * (0.5 + Math.random() / 2), () => this.open())
  }

  private ask(): void {
    this.say({ say: 'beat' })
    this.after(Math.max(LEAST_ANSWER_MS, this.took), () => this.lost())
  }

  private hear(heard: Heard | undefined): void {
    if (this.isBound)
      this.after(SILENCE_MS, () => this.ask())
    if (!heard || 'beat' in heard)
      return
    if (heard.key === 'client_bind')
      this.settle(heard.code)
    this.listeners.forEach(listener => listener(heard))
  }

  private settle(code: string | undefined): void {
    if (code === REFUSED) {
      this.close()
      return this.options.refused()
    }
    if (code !== BOUND)
      return this.lost()
    this.isBound = true
    this.failures = 0
    this.took = performance.now() - this.openedAt
    this.after(SILENCE_MS, () => this.ask())
    if (this.tag)
      this.sendBufferTag(this.tag)
    this.stand()
    this.options.bound()
  }
}
