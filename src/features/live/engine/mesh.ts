import type { Heard, OpenMedia } from './media'
import type { Signal } from '@/wire/signal'
import { shallowReactive, watch } from 'vue'
import { Peer } from '@/features/media/peer'

/** Whoever has closed the line may be back soon, as after a reload. */
const CALL_AGAIN_MS = 2000

/**
 * Without a media server each listener has a line to each person on a seat. Listeners call, so that nobody on a seat
 * has to know who listens.
 */
export const openMesh: OpenMedia = ({ me, own, hasPicture, signal }) => {
  const peers = new Map<number, Peer>()
  const heard = shallowReactive(new Map<number, Heard>())
  let seated = new Set<number>()
  let isClosed = false

  function part(id: number) {
    peers.get(id)?.close()
    peers.delete(id)
    heard.delete(id)
  }

  function meet(id: number): Peer {
    const peer = new Peer({ own, hasPicture, polite: me > id, send: async said => signal(id, said) })
    peers.set(id, peer)
    if (seated.has(id))
      heard.set(id, peer.state)
    const unfollow = watch(() => peer.state.link, (link) => {
      if (link !== 'gone')
        return
      queueMicrotask(() => unfollow())
      peer.close()
      if (peers.get(id) === peer)
        peers.delete(id)
      setTimeout(call, CALL_AGAIN_MS, id)
    }, { flush: 'sync' })
    return peer
  }

  /** Of two on seats only one calls. */
  function call(id: number) {
    const isMine = !seated.has(me) || me > id
    if (!isClosed && seated.has(id) && id !== me && isMine && !peers.has(id))
      meet(id).begin()
  }

  return {
    heard,
    seat(userIds) {
      seated = new Set(userIds)
      for (const [id, peer] of peers) {
        // Who has left a seat may still listen to the user.
        if (!seated.has(id) && !seated.has(me))
          part(id)
        else if (seated.has(id))
          heard.set(id, peer.state)
        else
          heard.delete(id)
      }
      seated.forEach(call)
    },
    take(from, said) {
      if (!isClosed && (seated.has(me) || seated.has(from)))
        (peers.get(from) ?? meet(from)).take(said as Signal)
    },
    gone: part,
    close() {
      isClosed = true
      peers.forEach(peer => peer.close())
      peers.clear()
      heard.clear()
    },
  }
}
