/*
 * Runs the client against a fake WebSocket on fake timers, so that minutes of heartbeats and
 * retries pass at once. The shared `line` object sets the latency and the bind replies and counts
 * the sockets opened; it is reset before each test, and tests change it while the client runs.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ImSocketClient } from './client'

/** A fake server with adjustable latency and replies to the bind request */
const line = { roundTrip: 0, codes: [] as string[], opened: 0 }

class FarSocket {
  static OPEN = 1
  readyState = 0
  onopen = () => {}
  onclose = () => {}
  onmessage = (_: { data: string }) => {}

  constructor() {
    line.opened++
    // Opening takes two round trips: one for the TCP connection, one for the WebSocket.
    this.later(2, () => {
      this.readyState = FarSocket.OPEN
      this.onopen()
    })
  }

  private later(trips: number, work: () => void) {
    // The state is checked when the timer fires, not when it is set, so a socket closed in the
    // meantime neither opens nor delivers a reply.
    setTimeout(() => this.readyState < 2 && work(), trips * line.roundTrip)
  }

  send(text: string) {
    // Each bind uses up one scripted code, and '200' follows when none are left. Other messages
    // are answered like a heartbeat.
    const heard = JSON.parse(text).say === 'bind' ? { key: 'client_bind', code: line.codes.shift() ?? '200' } : { beat: true }
    this.later(1, () => this.onmessage({ data: JSON.stringify(heard) }))
  }

  close() {
    this.readyState = 3
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', FarSocket)
  Object.assign(line, { roundTrip: 0, codes: [], opened: 0 })
})
afterEach(() => vi.useRealTimers())

function connect() {
  const [bound, refused] = [vi.fn(), vi.fn()]
  return { client: new ImSocketClient({ url: 'ws://far', token: 'token', onBound: bound, onRefused: refused }), bound, refused }
}

// At 6000 ms, opening and binding take 18 s. The timeouts of 5 s and 10 s are too short, and the
// third attempt succeeds within its 20 s.
it.each([80, 2600, 6000])('connects and stays connected with a round trip of %i ms', async (roundTrip) => {
  line.roundTrip = roundTrip
  const { client, bound } = connect()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(bound).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(300_000)
  expect(bound).toHaveBeenCalledTimes(1)
  // The client has measured the latency, so the next connection needs one attempt.
  line.opened = 0
  client.reconnect()
  await vi.advanceTimersByTimeAsync(4 * roundTrip)
  expect([bound.mock.calls.length, line.opened]).toEqual([2, 1])
  client.close()
})

it('binds again when the server neither accepts nor rejects the token', async () => {
  line.codes = ['500', '503']
  const { client, bound, refused } = connect()
  await vi.advanceTimersByTimeAsync(10_000)
  expect([bound.mock.calls.length, refused.mock.calls.length, line.opened]).toEqual([1, 0, 3])
  line.codes = ['401']
  // A refusal closes the client for good, so the following minute adds just the one socket.
  client.reconnect()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([bound.mock.calls.length, refused.mock.calls.length, line.opened]).toEqual([1, 1, 4])
})
