import type { WebSocket } from 'ws'
import type { Session } from '../signIn/sessions'
import type { Packet } from '../world/messages'
import type { Said } from '@/messaging/wire'
import { readJson } from '@/common/json'
import { BOUND, REFUSED } from '@/messaging/wire'
import { sessionOf } from '../signIn/sessions'
import { confirm, queueOf } from './queues'

/** An app that is there says so every half minute; one in the back has slower clocks. */
const SILENCE_MS = 120_000

interface Line {
  socket: WebSocket
  /** The group call that the user is in */
  tag: string
}

/** The open connections, one a device at most */
const lines = new Map<number, Line>()

const tell = (socket: WebSocket, heard: object) => socket.send(JSON.stringify(heard))

/** Answers whether the device is there. */
export function send({ id }: Readonly<Session>, packet: Packet): boolean {
  const line = lines.get(id)
  if (line)
    tell(line.socket, packet)
  return !!line
}

export function hangUp({ id }: Readonly<Session>): void {
  lines.get(id)?.socket.close()
  lines.delete(id)
}

function bind(socket: WebSocket, { token }: Said & { say: 'bind' }): Readonly<Session> | undefined {
  const session = sessionOf(token)
  tell(socket, { key: 'client_bind', code: session ? BOUND : REFUSED })
  if (!session) {
    socket.close()
    return undefined
  }
  hangUp(session)
  lines.set(session.id, { socket, tag: '' })
  return session
}

/** Serves one connection of the channel. */
export function answer(socket: WebSocket): void {
  let session: Readonly<Session> | undefined
  const silence = setTimeout(() => socket.terminate(), SILENCE_MS)

  socket.on('message', (text) => {
    silence.refresh()
    const said = readJson<Said>(String(text))
    if (said?.say === 'bind')
      session = bind(socket, said)
    else if (said?.say === 'missed' && session)
      queueOf(session).forEach(({ packet }) => tell(socket, packet))
    else if (said?.say === 'beat')
      tell(socket, { beat: true })
    else if (said?.say === 'got' && session)
      confirm(session, String(said.action), Number(said.id))
    else if (said?.say === 'tag' && session && lines.get(session.id)?.socket === socket)
      lines.get(session.id)!.tag = String(said.tag)
  })
  socket.on('close', () => {
    clearTimeout(silence)
    if (session && lines.get(session.id)?.socket === socket)
      lines.delete(session.id)
  })
  socket.on('error', () => socket.terminate())
}
