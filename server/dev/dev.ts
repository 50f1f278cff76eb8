/*
 * Serves the developer panel and the endpoints behind its buttons, which tests call too. The
 * handlers act directly on the running server: they create, sign in and ban users, deliver
 * packets, fill accounts with sample data and return codes that a user would otherwise have to
 * receive. Faults and recorded requests live in arrays shared with `./requests`: this code adds
 * faults and reads requests, but doesn't apply or record them. A reset empties that shared state
 * before it seeds the world again.
 */
import type { Routes } from '../kernel'
import type { Device } from '../signIn/sessions'
import type { Packet } from '../world/messages'
import type { Fault } from './requests'
import { readdirSync, readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { ACTION } from '@/wire/packets'
import routes from '@/wire/routes.json'
import { createLinkedPlatformAccount } from '../bank/partnerAccounts'
import { channel } from '../channel'
import { now } from '../clock'
import { clearFilesFolder } from '../files/store'
import { basicMode } from '../messaging/basicMode'
import { closeChannelSocket } from '../messaging/connections'
import { resetIdAndTimeCounters } from '../messaging/ids'
import { removeUndeliveredMessageCopies } from '../messaging/mailboxes'
import { resetRepeatedUpdateThrottle } from '../messaging/throttle'
import { resetRateLimits } from '../rateLimiter'
import { Refusal } from '../refusal'
import { MAIN_USERS, SEEDED_PASSWORD, seededPasswordVerifier } from '../seed/people'
import { resetAndSeedWorld } from '../seed/world'
import { addUser, ensureTelephoneCanRegister, findByTelephoneOrName } from '../signIn/accounts'
import { clearAllAttempts } from '../signIn/attempts'
import { captchaSolutionOf } from '../signIn/captcha'
import { sentCodes } from '../signIn/codes'
import { createOneTapToken } from '../signIn/oneTap'
import { createVerifierFromPassword } from '../signIn/passwords'
import { replaceSessionOfSameKind } from '../signIn/sessions'
import { unconfirmedPackets } from '../world/mailboxes'
import { setPassword } from '../world/passwords'
import { befriend, users } from '../world/people'
import { sessions } from '../world/sessions'
import { addMomentsOfFriends, addUndeliveredMessages, createSampleGroups, findOrCreateFriends } from './fill'
import { faults, recordedRequests } from './requests'

/**
 * Refuses an unknown id with 404, so handlers can use the result without checking it.
 */
function getUser(id: number) {
  const user = users.get(id)
  if (!user)
    throw new Refusal(`no user ${id}`, 404)
  return user
}

/**
 * `device` is spread last, so a caller can replace the kind, the client id or the name.
 */
const createPanelSession = (userId: number, device: Partial<Device> = {}) => replaceSessionOfSameKind(userId, { kind: 'phone', cid: 'panel', name: '开发面板', ...device })

/**
 * Reads the file anew for each request, so an edited panel file appears when the page is reloaded,
 * without a server restart.
 */
const readPanelFile = (name: string) => readFileSync(new URL(name, import.meta.url))

export function devPanelRoutes({ open }: Routes) {
  open.get('/dev', ({ reply }) => reply.type('text/html; charset=utf-8').send(readPanelFile('panel.html')))
  open.get('/dev/panel.js', ({ reply }) => reply.type('text/javascript; charset=utf-8').send(readPanelFile('panel.js')))
  // The panel imports these by name: `example.js` in the folder is listed as `example`.
  open.get('/dev/parts', () => readdirSync(new URL('parts', import.meta.url)).filter(name => name.endsWith('.js')).map(name => name.slice(0, -3)))
  // `basename` drops any folders from the name: `a/b.js` reads `parts/b.js`.
  open.get('/dev/parts/:name', ({ fields, reply }) => reply.type('text/javascript; charset=utf-8').send(readPanelFile(`parts/${basename(fields.text('name'))}`)))
  open.get('/dev/routes', () => routes)
  // Returns the users with the lowest ids, as many as there are main users, plus those marked
  // `isCustomer`. Other users that were created later aren't listed.
  open.get('/dev/people', () => users.all().filter(({ id, isCustomer }) => id <= MAIN_USERS.length || isCustomer))

  open.post('/dev/reset', async () => {
    // Empties the arrays in place. Other modules hold the same arrays, so assigning new ones here
    // would leave theirs filled.
    faults.length = recordedRequests.length = sentCodes.length = 0
    basicMode.on = false
    clearFilesFolder()
    clearAllAttempts()
    resetRepeatedUpdateThrottle()
    resetRateLimits()
    resetIdAndTimeCounters()
    // After a reset, session ids start again from 1: connections left open would receive packets for new sessions.
    sessions.all().forEach(closeChannelSocket)
    // Awaited, because the panel loads the people again as soon as it has the answer.
    await resetAndSeedWorld()
  })

  open.post('/dev/user', async ({ fields }) => {
    const telephone = fields.text('telephone')
    // Accounts are kept with their country code: "13700000001" becomes "+8613700000001", and a
    // number that already starts with "+" stays as it is.
    const account = telephone.startsWith('+') ? telephone : `+86${telephone}`
    ensureTelephoneCanRegister(account)
    const password = fields.text('password', SEEDED_PASSWORD)
    // The seeded password has its own verifier function. For another password, the verifier
    // depends on the account too, so the full number must be known by now.
    const verifier = await (password === SEEDED_PASSWORD ? seededPasswordVerifier() : createVerifierFromPassword(password, account))
    const user = addUser({ name: fields.text('name', account.slice(-4)), telephone: account, portrait: users.size + 1 })
    setPassword(user.id, verifier)
    // Without `points`, the user gets no linked account at all, which differs from one with 0
    // points.
    if (fields.has('points'))
      createLinkedPlatformAccount(user, fields.number('points'))
    fields.list<number>('friends', []).forEach(id => befriend(user.id, getUser(Number(id)).id))
    return { user, token: createPanelSession(user.id) }
  })

  open.post('/dev/signIn', ({ fields }) => {
    // A telephone takes precedence over `userId`, which is read only without one.
    const user = fields.has('telephone') ? findByTelephoneOrName(fields.text('telephone')) : getUser(fields.number('userId'))
    // Any kind other than "desktop" counts as a phone. A different `cid` simulates another device.
    return { user, token: createPanelSession(user!.id, { cid: fields.text('cid', 'panel'), kind: fields.text('kind', '') === 'desktop' ? 'desktop' : 'phone' }) }
  })

  open.post('/dev/ban', ({ fields }) => {
    const { id } = getUser(fields.number('userId'))
    // Without the field, the user is banned.
    const banned = fields.text('banned', 'true') === 'true'
    // The time of the ban serves as the mark; `undefined` lifts it.
    users.change(id, { banned: banned ? now() : undefined })
    if (banned)
      return channel.deliver(id, { action: ACTION.accountDisabled, sender: '0', receiver: String(id), timestamp: now() })
    // The account is enabled again: deletes the notices of its ban that its devices haven't confirmed yet.
    unconfirmedPackets.all().filter(({ receiver, packet }) => receiver === id && packet.action === ACTION.accountDisabled).forEach(({ packet }) => removeUndeliveredMessageCopies(packet.id!))
  })

  open.post('/dev/packet', ({ fields }) => {
    const packet = fields.record<Packet>('packet')
    // Keeps a given timestamp, so old packets can be simulated. Otherwise it's the server's time,
    // including any shift by `advanceClock`. As there is no `from`, repeated updates are
    // throttled.
    channel.deliver(getUser(fields.number('userId')).id, { ...packet, timestamp: packet.timestamp ?? now() })
  })
  open.post('/dev/fill', ({ fields }) => {
    const { id } = getUser(fields.number('userId'))
    const [chats, messages] = [fields.number('chats', 1), fields.number('messages', 0)]
    // This is a total, not an increase: with 4 friends, a request for 10 creates 6.
    findOrCreateFriends(id, fields.number('friends', 0))
    createSampleGroups(id, fields.number('groups', 0), fields.number('members', 20))
    if (messages)
      addUndeliveredMessages(id, chats, messages)
    if (fields.has('moments'))
      addMomentsOfFriends(id, fields.number('moments'))
  })

  open.post('/dev/fault', ({ fields }) => {
    // Faults accumulate, and `times` says how many requests one affects. `code` and `message`
    // matter for a refusal, `ms` for a delay; the defaults fill them in for the other modes too.
    faults.push({
      path: fields.text('path'),
      times: fields.number('times', 1),
      mode: fields.text('mode') as Fault['mode'],
      code: fields.number('code', 500),
      message: fields.text('message', ''),
      ms: fields.number('ms', 1000),
    })
  })
  open.post('/dev/plain', ({ fields }) => {
    basicMode.on = fields.text('on') === 'true'
  })
  // Filters by the start of the path first, then keeps the last ones. The default is the number of
  // all recorded requests, so nothing is cut off. `last=0` doesn't either, since `slice(-0)`
  // returns everything.
  open.get('/dev/requests', ({ fields }) => recordedRequests
    .filter(({ path }) => path.startsWith(fields.text('path', '')))
    .slice(-fields.number('last', recordedRequests.length)))
  open.get('/dev/codes', () => sentCodes)
  open.get('/dev/captcha', ({ fields }) => ({ left: captchaSolutionOf(fields.text('id')) }))
  open.post('/dev/oneTap', ({ fields }) => createOneTapToken(fields.text('telephone')))
}
