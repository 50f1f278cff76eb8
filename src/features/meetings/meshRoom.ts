import type { EnterRoom, Room } from './room'
import type { RoomHeard, RoomSaid } from '@/wire/meetingRoom'
import { readJson } from '@/common/json'
import { siteinfo } from '@/config/siteinfo'
import { Peer } from '@/features/media/peer'
import { BEAT_MS, SEAT_TAKEN, SILENCE_MS } from '@/wire/meetingRoom'

/** Without a media server each device has a line to each other one. */
export const enterMesh: EnterRoom = ({ token, me, own }, listener) => new Promise<Room>((resolve, reject) => {
  const socket = new WebSocket(`${siteinfo.baseUrl.replace(/^http/, 'ws')}/meeting`)
  const peers = new Map<number, Peer>()
  let isIn = false
  let isOver = false

  const say = (said: RoomSaid) => socket.readyState === WebSocket.OPEN && socket.send(JSON.stringify(said))

  function meet(id: number, name: string): Peer {
    peers.get(id)?.close()
    const peer = new Peer({ own, hasPicture: true, polite: me > id, send: async signal => say({ say: 'signal', to: id, signal }) })
    peers.set(id, peer)
    listener.joined({ id, name, state: peer.state })
    return peer
  }

  function part(id: number) {
    peers.get(id)?.close()
    if (peers.delete(id))
      listener.left(id)
  }

  const beat = setInterval(say, BEAT_MS, { say: 'beat' })
  let silence: ReturnType<typeof setTimeout>

  function leave() {
    isOver = true
    clearInterval(beat)
    clearTimeout(silence)
    peers.forEach(peer => peer.close())
    socket.close()
  }

  function hear(heard: RoomHeard) {
    switch (heard.hear) {
      case 'entered':
        isIn = true
        heard.people.forEach(({ id, name }) => meet(id, name))
        return resolve({ leave })
      case 'joined':
        return void meet(heard.id, heard.name).begin()
      case 'left':
        return part(heard.id)
      case 'signal':
        return void peers.get(heard.from)?.take(heard.signal)
      case 'news':
        return listener.news(heard.news)
      case 'metadata':
        return listener.metadata(heard.metadata)
    }
  }

  function lose(isTaken = false) {
    if (isOver)
      return
    leave()
    if (!isIn)
      reject(new Error('the room let nobody in'))
    else if (isTaken)
      listener.taken()
    else
      listener.lost()
  }

  function listen() {
    clearTimeout(silence)
    silence = setTimeout(lose, SILENCE_MS)
  }

  listen()
  socket.onopen = () => say({ say: 'enter', token })
  socket.onmessage = ({ data }) => {
    const heard = readJson<RoomHeard>(data)
    if (!heard || isOver)
      return
    listen()
    hear(heard)
  }
  socket.onclose = ({ code }) => lose(code === SEAT_TAKEN)
})
