/*
 * Checks group packet storage against a simple model: for each device, a plain list of the packets
 * it still waits for. Random steps change the real mailboxes and the model alike, and after each
 * step the backlog read from the mailboxes must hold the same packet ids as the list. At the end
 * everything is confirmed, and nothing may be left in storage. A second test checks that the
 * number of members doesn't multiply the stored packets.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { ACTION } from '@/wire/packets'
import { clearWorld, closeJournal, loadWorldIfSaved, persistWorldAndChanges } from '../world/collection'
import { groupPackets, groupPositions, unconfirmedPackets } from '../world/mailboxes'
import { confirmBacklogUntil, confirmPacket, createOrRenewMailbox, readBacklogAndRememberEnd, removeUndeliveredMessageCopies, storePacketForGroup, storePacketForUser, subscribeUserToGroup, unsubscribeUserFromGroup } from './mailboxes'

const PEOPLE = [1, 2, 3, 4]
const GROUPS = [1, 2]
const DEVICES = ['phone', 'tablet', 'browser']
const STEPS = 1000

/** A random generator that repeats the same sequence for a seed */
function createRandom(seed: number): (below: number) => number {
  // The seed must not be 0, or the state would stay 0. Products stay below 2^53, so they are
  // exact. Seed 1 gives the state 48271 first, so `random(4)` returns 3.
  let state = seed
  return (below) => {
    state = (state * 48271) % 2147483647
    return state % below
  }
}

interface Device { userId: number, cid: string, waits: { id: number, action: string }[] }

beforeEach(() => {
  clearWorld()
  vi.useFakeTimers({ toFake: ['Date'] })
})
afterAll(closeJournal)

/** Reads the whole backlog in batches. */
function readAll(device: Device, most: number) {
  const all: ReturnType<typeof readBacklogAndRememberEnd>['backlog'] = []
  for (let more = true; more;) {
    // `after` is the id of the stored entry, which is not the id of the packet inside it.
    const piece = readBacklogAndRememberEnd(device, { after: all.at(-1)?.id ?? 0, most })
    all.push(...piece.backlog)
    more = piece.more
  }
  return all
}

const sorted = (ids: number[]) => ids.sort((one, other) => one - other)

it.each([1, 2, 3])('gives each device the same packets as a separate list per device would, in any sequence of events (%i)', async (seed) => {
  const random = createRandom(seed)
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]
  const folder = mkdtempSync(join(tmpdir(), 'world-'))
  persistWorldAndChanges(folder)
  const memberships = new Map(GROUPS.map(id => [id, new Set<number>()]))
  const devices: Device[] = []
  const devicesOf = (userId: number) => devices.filter(one => one.userId === userId)
  let lastId = 0

  /** Signs in. A new device starts with the packets that the user's last device hasn't confirmed. */
  function use(userId: number, cid: string): void {
    const known = devices.find(one => one.userId === userId && one.cid === cid)
    const last = devicesOf(userId).at(-1)
    if (known)
      devices.splice(devices.indexOf(known), 1)
    // The device moves to the end of the list, since a new device copies from the one used last.
    // The waits are copied, as sharing the array would let one device's confirmations change the
    // other's list.
    devices.push(known ?? { userId, cid, waits: [...last?.waits ?? []] })
    createOrRenewMailbox({ userId, cid })
  }
  // Ensures that `pick(devices)` never gets an empty list.
  PEOPLE.forEach(userId => use(userId, DEVICES[0]))

  // Records the packet under `lastId`, so a step must raise `lastId` first.
  const receive = (userId: number, action: string, from?: Device) =>
    devicesOf(userId).filter(one => one !== from).forEach(({ waits }) => waits.push({ id: lastId, action }))

  const steps: Record<string, () => void | Promise<void>> = {
    writeInGroup() {
      const [groupId, author] = [pick(GROUPS), pick(devices)]
      const members = memberships.get(groupId)!
      if (!members.has(author.userId))
        return
      storePacketForGroup(groupId, { id: ++lastId, action: ACTION.groupMessage, sender: String(groupId), receiver: '', extra: String(author.userId), timestamp: 0 }, author)
      members.forEach(userId => receive(userId, userId === author.userId ? ACTION.ownGroupMessage : ACTION.groupMessage, author))
    },
    writeToPerson() {
      const userId = pick(PEOPLE)
      storePacketForUser(userId, { id: ++lastId, action: ACTION.message, sender: '9', receiver: String(userId), timestamp: 0 })
      receive(userId, ACTION.message)
    },
    joinOrLeave() {
      const [groupId, userId] = [pick(GROUPS), pick(PEOPLE)]
      const members = memberships.get(groupId)!
      // Leaving keeps the waits: packets sent before it must still arrive.
      if (members.delete(userId))
        return unsubscribeUserFromGroup(userId, groupId)
      members.add(userId)
      subscribeUserToGroup(userId, groupId)
    },
    confirmOne() {
      const device = pick(devices)
      if (!device.waits.length)
        return
      // Any waiting packet may be picked, so confirmations also come out of order. The action must
      // match the one this device received.
      const [{ id, action }] = device.waits.splice(random(device.waits.length), 1)
      confirmPacket(device, action, id)
    },
    confirmBacklog() {
      const device = pick(devices)
      const backlog = readAll(device, 1 + random(5))
      const count = random(backlog.length + 1)
      // With a count of 0 this passes 0, which confirms nothing; `undefined` would confirm all
      // that was handed out.
      confirmBacklogUntil(device, backlog[count - 1]?.id ?? 0)
      const confirmed = backlog.slice(0, count).map(({ packet }) => packet.id)
      device.waits = device.waits.filter(({ id }) => !confirmed.includes(id))
    },
    takeBack() {
      // The range ends at `lastId + 1`, so an id that no packet has yet is tried too.
      const id = 1 + random(lastId + 1)
      removeUndeliveredMessageCopies(id)
      devices.forEach(device => device.waits = device.waits.filter(one => one.id !== id))
    },
    signIn: () => use(pick(PEOPLE), pick(DEVICES)),
    async restart() {
      await Promise.resolve()
      closeJournal()
      clearWorld()
      loadWorldIfSaved(folder)
      persistWorldAndChanges(folder)
    },
  }
  // Of 14 entries, writing in a group and confirming one packet have 4 each, the other steps 1.
  const often = ['writeInGroup', 'writeInGroup', 'writeInGroup', 'confirmOne', 'confirmOne', 'confirmOne', ...Object.keys(steps)]

  for (let step = 0; step < STEPS; step++) {
    // Gives each step its own time, so that the mailbox used last is unambiguous.
    vi.advanceTimersByTime(1)
    const name = pick(often)
    await steps[name]()
    for (const device of devices) {
      const received = readAll(device, 1 + random(9)).map(({ packet }) => packet.id!)
      // Comparing arrays instead of sets also reveals packets delivered twice.
      expect(sorted(received), `${name}, step ${step}, ${device.cid} of ${device.userId}`).toEqual(sorted(device.waits.map(({ id }) => id)))
    }
  }

  // Packets that everybody has confirmed are deleted, and so are the positions of former members.
  devices.forEach(device => confirmBacklogUntil(device, Infinity))
  expect(unconfirmedPackets.size).toBe(0)
  expect(GROUPS.flatMap(id => groupPackets(id))).toEqual([])
  // Only positions without an `end` remain, those of current members.
  expect(groupPositions.all().every(({ end }) => end === undefined)).toBe(true)
})

it('stores a packet once, however many members there are', () => {
  for (let uid = 1; uid <= 100; uid++)
    subscribeUserToGroup(uid, 1)
  storePacketForGroup(1, { id: 1, action: ACTION.groupMessage, sender: '1', receiver: '', timestamp: 0 })
  expect(unconfirmedPackets.size).toBe(1)
})
