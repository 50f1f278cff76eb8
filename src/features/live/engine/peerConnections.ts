import type { OpenRoomMedia, RemoteMedia } from './media'
import type { Signal } from '@/wire/signal'
import { shallowReactive, watch } from 'vue'
import { Peer } from '@/features/media/peer'

/**
 * Delay before connecting again to somebody whose device has closed the connection, for example because its page was
 * reloaded
 */
const RECONNECT_DELAY_MS = 2000

/**
 * Connects devices directly, without a media server: each viewer has a connection to each person on a seat. Viewers
 * start the connections, so people on seats needn't know who watches.
 */
export const openPeerConnections: OpenRoomMedia = ({ me, own, hasPicture, signal }) => {
  const peers = new Map<number, Peer>()
  const participants = shallowReactive(new Map<number, RemoteMedia>())
  let seated = new Set<number>()
  let isClosed = false

  function disconnect(id: number) {
    peers.get(id)?.close()
    peers.delete(id)
    participants.delete(id)
  }

  function createPeer(id: number): Peer {
    const peer = new Peer({ own, hasPicture, polite: me > id, send: async data => signal(id, data) })
    peers.set(id, peer)
    if (seated.has(id))
      participants.set(id, peer.state)
    const stopWatching = watch(() => peer.state.link, (link) => {
      if (link !== 'gone')
        return
      queueMicrotask(() => stopWatching())
      peer.close()
      if (peers.get(id) === peer)
        peers.delete(id)
      setTimeout(connect, RECONNECT_DELAY_MS, id)
    }, { flush: 'sync' })
    return peer
  }

  /**
   * Connects to a person on a seat if that's this device's task: viewers always connect, and of two people on seats the
   * one with the higher id does.
   */
  function connect(id: number) {
    const isMine = !seated.has(me) || me > id
    if (!isClosed && seated.has(id) && id !== me && isMine && !peers.has(id))
      createPeer(id).connect()
  }

  return {
    participants,
    setSeated(userIds) {
      seated = new Set(userIds)
      for (const [id, peer] of peers) {
        // Keeps the connection to someone who has left a seat while the user is on one: they may still watch the user.
        if (!seated.has(id) && !seated.has(me))
          disconnect(id)
        else if (seated.has(id))
          participants.set(id, peer.state)
        else
          participants.delete(id)
      }
      seated.forEach(connect)
    },
    receiveSignal(from, data) {
      if (!isClosed && (seated.has(me) || seated.has(from)))
        (peers.get(from) ?? createPeer(from)).receiveSignal(data as Signal)
    },
    removeUser: disconnect,
    close() {
      isClosed = true
      peers.forEach(peer => peer.close())
      peers.clear()
      participants.clear()
    },
  }
}
