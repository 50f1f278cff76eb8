/*
 * Uses one WebSocket to learn who is in the meeting and to carry the signals with which the `Peer`
 * objects, one per other person, connect directly. Server messages pass through `receive`, which
 * updates `peers` and tells the listener. `isIn` decides whether an ending rejects the promise or
 * reaches the listener, and `isOver` lets it be handled once.
 */
import type { JoinMeetingRoom, MeetingRoom } from './meetingRoom'
import type { MeetingClientMessage, MeetingServerMessage } from '@/wire/meetingMessages'
import { tryParseJson } from '@/common/json'
import { siteinfo } from '@/config/siteinfo'
import { Peer } from '@/features/media/peer'
import { JOINED_ELSEWHERE, MEETING_HEARTBEAT_MS, MEETING_TIMEOUT_MS } from '@/wire/meetingMessages'

/** Joins a meeting without a media server: each device is connected directly to every other one. */
export const joinMeetingPeerToPeer: JoinMeetingRoom = ({ token, me, own }, listener) => new Promise<MeetingRoom>((resolve, reject) => {
  const socket = new WebSocket(`${siteinfo.baseUrl.replace(/^http/, 'ws')}/meeting`)
  const peers = new Map<number, Peer>()
  let isIn = false
  let isOver = false

  const send = (message: MeetingClientMessage) => socket.readyState === WebSocket.OPEN && socket.send(JSON.stringify(message))

  function connectTo(id: number, name: string): Peer {
    peers.get(id)?.close()
    // Both devices compare the same two ids, so exactly one is polite: between 1 and 2 it is
    // device 2.
    const peer = new Peer({ own, hasPicture: true, polite: me > id, send: async signal => send({ say: 'signal', to: id, signal }) })
    peers.set(id, peer)
    listener.joined({ id, name, state: peer.state })
    return peer
  }

  function disconnect(id: number) {
    peers.get(id)?.close()
    if (peers.delete(id))
      listener.left(id)
  }

  const heartbeat = setInterval(send, MEETING_HEARTBEAT_MS, { say: 'beat' })
  let timeout: ReturnType<typeof setTimeout>

  function leave() {
    // Set before the socket closes, so that the close event which follows isn't reported as a
    // loss.
    isOver = true
    clearInterval(heartbeat)
    clearTimeout(timeout)
    peers.forEach(peer => peer.close())
    socket.close()
  }

  function receive(message: MeetingServerMessage) {
    switch (message.hear) {
      case 'entered':
        isIn = true
        // Creates the peers without calling `connect`; that is done on the device that hears
        // 'joined', so one side of a pair starts.
        message.people.forEach(({ id, name }) => connectTo(id, name))
        return resolve({ leave })
      case 'joined':
        return void connectTo(message.id, message.name).connect()
      case 'left':
        return disconnect(message.id)
      case 'signal':
        return void peers.get(message.from)?.receiveSignal(message.signal)
      case 'news':
        return listener.event(message.news)
      case 'metadata':
        return listener.metadata(message.metadata)
    }
  }

  // The timer passes no argument, so silence counts as a loss. Before entry even
  // `JOINED_ELSEWHERE` rejects.
  function onDisconnected(isTaken = false) {
    if (isOver)
      return
    leave()
    if (!isIn)
      reject(new Error('the room let nobody in'))
    else if (isTaken)
      listener.joinedElsewhere()
    else
      listener.lost()
  }

  function resetTimeout() {
    clearTimeout(timeout)
    timeout = setTimeout(onDisconnected, MEETING_TIMEOUT_MS)
  }

  // Runs from the start, so a socket that never opens also ends in a rejection.
  resetTimeout()
  socket.onopen = () => send({ say: 'enter', token })
  socket.onmessage = ({ data }) => {
    const message = tryParseJson<MeetingServerMessage>(data)
    if (!message || isOver)
      return
    resetTimeout()
    receive(message)
  }
  socket.onclose = ({ code }) => onDisconnected(code === JOINED_ELSEWHERE)
})
