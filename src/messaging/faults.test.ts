/*
 * Runs two apps against a local server while connections drop, packets arrive late or twice,
 * requests fail and apps are killed. Both people write, read and resend through their own
 * `Person`, and one random generator drives the faults as well as the actions. The faults are then
 * switched off, and the test waits until nothing is left to send or confirm. Only then does it
 * compare each device's histories, group name and unread counts with the server's messages.
 */
import type { TestServer } from '../../server/testing'
import type { App } from './testing'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { advanceClock } from '../../server/clock'
import { findUnconfirmedGroupPackets } from '../../server/messaging/groupPackets'
import { mailboxesOf, packetsInMailbox } from '../../server/world/mailboxes'
import { messages, messagesOf } from '../../server/world/messages'
import { Device, startLocalServerForApps } from './testing'

const MESSAGES = 500
const RELOADS = 6
/**
 * The test's name shows the seed, so a failed run can be repeated with FAULT_SEED. Timing can
 * still differ, because sockets, requests and the test loop all draw from the same sequence.
 */
const seed = Number(process.env.FAULT_SEED ?? Math.floor(Math.random() * 2 ** 31))

/** A random number generator that repeats its numbers for the same seed */
function randomness(state: number) {
  return () => {
    state = (state + 0x6D2B79F5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // `>>> 0` makes the 32-bit result unsigned, so the quotient is at least 0 and always below 1.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}
const random = randomness(seed)
const chance = (share: number) => random() < share
const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/**
 * While this is true, sockets and requests work normally. Setting up and the final settling depend
 * on that.
 */
let calm = true

/** A socket that sometimes disconnects, delays packets or delivers them twice */
class BadSocket extends WebSocket {
  private last: Promise<unknown> = Promise.resolve()

  override emit(event: string | symbol, ...details: any[]): boolean {
    const deliver = () => super.emit(event, ...details)
    if (event !== 'message' || calm)
      return deliver()
    // This packet is lost with the connection. Packets already waiting in `last` are still
    // delivered afterwards.
    if (chance(0.03)) {
      this.terminate()
      return false
    }
    const late = chance(0.1) ? random() * 60 : 0
    const again = chance(0.1) ? random() * 100 : undefined
    // Each delivery waits for the one before, so one late packet holds up those behind it instead
    // of being overtaken. The duplicate isn't added to this chain, so later packets may arrive
    // before it.
    this.last = this.last.then(() => wait(late)).then(deliver)
    // A single connection keeps the order: the duplicate arrives after the original.
    if (again !== undefined)
      this.last.then(() => wait(again)).then(deliver)
    return true
  }
}

/** Loses requests on the way there or responses on the way back. */
function badFetch(good: typeof fetch): typeof fetch {
  return async (address, options) => {
    const ofApp = !!options?.headers && 'x-app-type' in options.headers && !calm
    if (ofApp && chance(0.1))
      throw new TypeError('request lost')
    const reply = await good(address, options)
    // The server has already handled the request here, so the app sees a failure for something
    // that may have taken effect.
    if (ofApp && chance(0.1))
      throw new TypeError('answer lost')
    return reply
  }
}

let server: TestServer

beforeAll(async () => {
  server = await startLocalServerForApps(BadSocket)
  // `fetch` is read before the stub replaces it, so the wrapper calls the real function and not
  // itself.
  vi.stubGlobal('fetch', badFetch(fetch))
})
afterAll(() => server.close())

type Kind = 'chat' | 'group'
const ACTION = { chat: '0', group: '3' }

/** A user with a device whose app may be killed at any moment */
class Person {
  app!: App
  readonly seen = new Set<number>()

  constructor(readonly id: number, private readonly device: Device, private readonly chats: Record<Kind, number>) {}

  async start() {
    this.app = await this.device.start()
  }

  async write(kind: Kind, content: string) {
    const { assembleMessage, insertMessage, getMsg, postMessage } = this.app
    // A group message has the group as its sender and names its author only in `extra`.
    const [sender, receiver] = kind === 'group' ? [this.chats.group, this.id] : [this.id, this.chats.chat]
    // The uuid joins author and content: user 7 writing message 12 gets "7 12". It is unique
    // because each count is written once, and `sendAgain` finds a person's own messages by it.
    const row = await assembleMessage({ action: ACTION[kind], sender, receiver, extra: this.id, content, uuid: `${this.id} ${content}`, timestamp: Date.now(), title: '{"name":"我"}' }, 1)
    const id = await insertMessage(row)
    postMessage((await getMsg({ id }))!)
  }

  /** Resends failed messages like a tap on the failure mark. Returns how many there were. */
  async sendAgain() {
    // Includes messages still marked as loading, which a killed app may have left behind. The
    // space in the pattern keeps user 7 from matching the messages of user 71.
    const rows = await this.app.db.all<never>('SELECT * FROM Messages WHERE messageId < 1e14 AND (fail > 0 OR loading > 0) AND uuid LIKE ?', [`${this.id} %`])
    rows.forEach(row => this.app.postMessage(row))
    return rows.length
  }

  async read(kind: Kind) {
    const rows = await this.app.updateUnReads(this.chats[kind], ACTION[kind])
    rows.forEach(({ messageId }) => this.seen.add(messageId))
  }

  history(kind: Kind) {
    // In a chat, the other person is the receiver of one's own messages and the sender of the
    // rest, so both columns are searched.
    const chat = kind === 'group' ? 'sender = ?' : '? IN (sender, receiver)'
    return this.app.db.all<{ content: string }>(`SELECT content FROM Messages WHERE type = ? AND ${chat} ORDER BY timestamp, id`, [kind, this.chats[kind]])
  }

  async badge(kind: Kind) {
    const [row] = await this.app.db.all<{ badge: number }>('SELECT badge FROM Replys WHERE type = ? AND sender = ?', [kind, this.chats[kind]])
    return row.badge
  }
}

it(`loses and duplicates no messages despite random faults (FAULT_SEED=${seed})`, async () => {
  const phone = server.phone()
  const { data: a } = await phone.post('/dev/user', { telephone: '13700000001', name: '阿青' })
  const { data: b } = await phone.post('/dev/user', { telephone: '13700000002', name: '小白', friends: [a.user.id] })
  phone.token = a.token
  const { data: group } = await phone.post('/group', { name: '两个人', idList: [b.user.id] })
  const people = [
    new Person(a.user.id, new Device(a.user, a.token), { chat: b.user.id, group }),
    new Person(b.user.id, new Device(b.user, b.token), { chat: a.user.id, group }),
  ]
  for (const person of people) {
    await person.start()
    await vi.waitFor(() => person.app.catchUp())
    // Marks the notices about the new group as read, because the test doesn't count them.
    await person.read('group')
    // From here on, `seen` holds only ids read during the test, which the unread count below
    // relies on.
    person.seen.clear()
  }
  calm = false

  let renames = 0
  // Equal numbers fall together in the set, so there may be fewer reloads than `RELOADS`.
  const reloads = new Set(Array.from({ length: RELOADS }, () => Math.floor(random() * MESSAGES)))
  for (let count = 0; count < MESSAGES; count++) {
    const person = people[chance(0.5) ? 1 : 0]
    await person.write(chance(0.5) ? 'chat' : 'group', String(count))
    if (chance(0.02))
      await person.read(chance(0.5) ? 'chat' : 'group')
    if (chance(0.02))
      person.app.emitAppEvent('appShow')
    if (chance(0.04)) {
      // Only the latest of several quick renames is delivered.
      advanceClock(10_000)
      await phone.request('PATCH', `/group/${group}/name?name=name${++renames}`)
    }
    if (reloads.has(count)) {
      // Nothing is awaited before the kill, so messages may still be on their way. `start` then
      // puts a new app on the same device.
      person.app.kill()
      await person.start()
    }
    await wait(random() * 5)
  }

  calm = true
  people.forEach(({ app }) => app.connection.reconnect())
  await vi.waitFor(async () => {
    // Each round resends what is still open, so this passes only once a round finds nothing left
    // to resend and the mailboxes are empty.
    const open = await Promise.all(people.map(person => person.sendAgain()))
    expect(open).toEqual([0, 0])
    const mailboxes = people.flatMap(({ id }) => mailboxesOf(id))
    expect(mailboxes.flatMap(mailbox => [...packetsInMailbox(mailbox.id), ...findUnconfirmedGroupPackets(mailbox, 0, 1)])).toEqual([])
  }, { timeout: 60_000, interval: 200 })
  await Promise.all(people.map(({ app }) => app.catchUp().then(app.waitUntilIdle)))

  const ids = new Set(messages.all().map(({ id }) => id))
  for (const person of people) {
    expect(await person.app.GetCurrentReply(group, 3)).toMatchObject({ name: `name${renames}` })
  }
  for (const kind of ['chat', 'group'] as const) {
    const truth = messagesOf(kind === 'chat' ? `user ${a.user.id} ${b.user.id}` : `group ${group}`).sort((one, other) => one.timestamp - other.timestamp)
    for (const person of people) {
      // Messages written by the test consist of digits only, which separates them from the notices
      // in the same history.
      const written = (await person.history(kind)).filter(({ content }) => /^\d+$/.test(content))
      expect(written.map(({ content }) => content)).toEqual(truth.map(({ content }) => content))
      // Each time the owner renames the group, the other member gets an unread notice.
      const notices = kind === 'group' && person.id === b.user.id ? renames - [...person.seen].filter(id => !ids.has(id)).length : 0
      // Read ids that the server doesn't list as messages belong to notices. With 6 renames, 4 of
      // them read, and 3 unread messages from the other person, the badge must show 2 + 3 = 5.
      const unread = notices + truth.filter(({ id, sender }) => sender !== person.id && !person.seen.has(id)).length
      expect(await person.badge(kind)).toBe(unread)
    }
  }
  // A resent message stored twice would raise this number, and a lost one would lower it.
  expect(messages.all().filter(({ uuid }) => uuid)).toHaveLength(MESSAGES)
}, 180_000)
