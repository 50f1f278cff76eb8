import type { Routes } from '../kernel'
import type { Device } from '../signIn/sessions'
import type { Packet } from '../world/messages'
import type { Fault } from './requests'
import { readdirSync, readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { ACTION } from '@/wire/packets'
import routes from '@/wire/routes.json'
import { resetAllowances } from '../allowance'
import { openAccount } from '../bank/accounts'
import { channel } from '../channel'
import { now } from '../clock'
import { clearFiles } from '../files/store'
import { resetIds } from '../messaging/ids'
import { hangUp } from '../messaging/lines'
import { forgetTold } from '../messaging/newest'
import { plainServer } from '../messaging/plain'
import { withdraw } from '../messaging/queues'
import { Refusal } from '../refusal'
import { FOUNDERS, SEEDED_PASSWORD, seededVerifier } from '../seed/people'
import { seedWorld } from '../seed/world'
import { addUser, findAccount, mustBeFree } from '../signIn/accounts'
import { forgetAllTries } from '../signIn/attempts'
import { solutionOf } from '../signIn/captcha'
import { sentCodes } from '../signIn/codes'
import { offerOneTap } from '../signIn/oneTap'
import { verifierOf } from '../signIn/passwords'
import { openSession } from '../signIn/sessions'
import { setPassword } from '../world/logins'
import { waiting } from '../world/mailboxes'
import { befriend, users } from '../world/people'
import { sessions } from '../world/sessions'
import { fillFriends, fillGroups, fillMessages, fillMoments } from './fill'
import { faults, received } from './requests'

function found(id: number) {
  const user = users.get(id)
  if (!user)
    throw new Refusal(`no user ${id}`, 404)
  return user
}

const tokenFor = (userId: number, device: Partial<Device> = {}) => openSession(userId, { kind: 'phone', cid: 'panel', name: '开发面板', ...device })

const part = (name: string) => readFileSync(new URL(name, import.meta.url))

export function dev({ open }: Routes) {
  open.get('/dev', ({ reply }) => reply.type('text/html; charset=utf-8').send(part('panel.html')))
  open.get('/dev/panel.js', ({ reply }) => reply.type('text/javascript; charset=utf-8').send(part('panel.js')))
  open.get('/dev/parts', () => readdirSync(new URL('parts', import.meta.url)).filter(name => name.endsWith('.js')).map(name => name.slice(0, -3)))
  open.get('/dev/parts/:name', ({ fields, reply }) => reply.type('text/javascript; charset=utf-8').send(part(`parts/${basename(fields.text('name'))}`)))
  open.get('/dev/routes', () => routes)
  open.get('/dev/people', () => users.all().filter(({ id, isCustomer }) => id <= FOUNDERS.length || isCustomer))

  open.post('/dev/reset', async () => {
    faults.length = received.length = sentCodes.length = 0
    plainServer.on = false
    clearFiles()
    forgetAllTries()
    forgetTold()
    resetAllowances()
    resetIds()
    // The new world counts its sessions from one again; nobody may hear what is meant for the next.
    sessions.all().forEach(hangUp)
    await seedWorld()
  })

  open.post('/dev/user', async ({ fields }) => {
    const telephone = fields.text('telephone')
    const account = telephone.startsWith('+') ? telephone : `+86${telephone}`
    mustBeFree(account)
    const password = fields.text('password', SEEDED_PASSWORD)
    const verifier = await (password === SEEDED_PASSWORD ? seededVerifier() : verifierOf(password, account))
    const user = addUser({ name: fields.text('name', account.slice(-4)), telephone: account, portrait: users.size + 1 })
    setPassword(user.id, verifier)
    if (fields.has('points'))
      openAccount(user, fields.number('points'))
    fields.list<number>('friends', []).forEach(id => befriend(user.id, found(Number(id)).id))
    return { user, token: tokenFor(user.id) }
  })

  open.post('/dev/signIn', ({ fields }) => {
    const user = fields.has('telephone') ? findAccount(fields.text('telephone')) : found(fields.number('userId'))
    return { user, token: tokenFor(user!.id, { cid: fields.text('cid', 'panel'), kind: fields.text('kind', '') === 'desktop' ? 'desktop' : 'phone' }) }
  })

  open.post('/dev/ban', ({ fields }) => {
    const { id } = found(fields.number('userId'))
    const banned = fields.text('banned', 'true') === 'true'
    users.change(id, { banned: banned ? now() : undefined })
    if (banned)
      return channel.deliver(id, { action: ACTION.accountDisabled, sender: '0', receiver: String(id), timestamp: now() })
    // The ban is over: devices that haven't heard of it yet never will.
    waiting.all().filter(({ receiver, packet }) => receiver === id && packet.action === ACTION.accountDisabled).forEach(({ packet }) => withdraw(packet.id!))
  })

  open.post('/dev/packet', ({ fields }) => {
    const packet = fields.record<Packet>('packet')
    channel.deliver(found(fields.number('userId')).id, { ...packet, timestamp: packet.timestamp ?? now() })
  })
  open.post('/dev/fill', ({ fields }) => {
    const { id } = found(fields.number('userId'))
    const [chats, messages] = [fields.number('chats', 1), fields.number('messages', 0)]
    fillFriends(id, fields.number('friends', 0))
    fillGroups(id, fields.number('groups', 0), fields.number('members', 20))
    if (messages)
      fillMessages(id, chats, messages)
    if (fields.has('moments'))
      fillMoments(id, fields.number('moments'))
  })

  open.post('/dev/fault', ({ fields }) => {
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
    plainServer.on = fields.text('on') === 'true'
  })
  open.get('/dev/requests', ({ fields }) => received
    .filter(({ path }) => path.startsWith(fields.text('path', '')))
    .slice(-fields.number('last', received.length)))
  open.get('/dev/codes', () => sentCodes)
  open.get('/dev/captcha', ({ fields }) => ({ left: solutionOf(fields.text('id')) }))
  open.post('/dev/oneTap', ({ fields }) => offerOneTap(fields.text('telephone')))
}
