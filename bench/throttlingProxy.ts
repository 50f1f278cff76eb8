import type { Socket } from 'node:net'
import { Buffer } from 'node:buffer'
import { connect, createServer } from 'node:net'

/** The number of bytes that are sent at a time. Connections with waiting data take turns. */
const CHUNK_SIZE = 1400
/** The number of waiting bytes above which their sender pauses */
const MAX_WAITING_BYTES = 16 * CHUNK_SIZE
const TICK_MS = 5

export interface ConnectionSpeed {
  roundTrip: number
  bytesPerSecond: number
}

/** The waiting data of one connection */
interface SendQueue {
  from: Socket
  to: Socket
  waiting: Buffer[]
  size: number
}

export interface ThrottlingProxy {
  port: number
  /** Closes all connections and refuses new ones */
  cut: () => void
  /** Accepts connections again, at the given speed */
  restore: (slowness: ConnectionSpeed) => void
  close: () => void
}

/**
 * Starts a proxy for the local server that can be interrupted and slowed down. All connections share the bandwidth from
 * the server.
 */
export async function createThrottlingProxy(serverPort: number): Promise<ThrottlingProxy> {
  const sockets = new Set<Socket>()
  let isCut = false
  let speed: ConnectionSpeed = { roundTrip: 0, bytesPerSecond: Infinity }
  let queues: SendQueue[] = []

  /** Sends bytes after half a round trip. Empty bytes mean the end of the connection. */
  const deliver = (to: Socket, bytes: Buffer) => void setTimeout(() => bytes.length ? to.write(bytes) : to.end(), speed.roundTrip / 2)

  function forward(from: Socket, to: Socket, isShared: boolean) {
    const queue: SendQueue = { from, to, waiting: [], size: 0 }
    const enqueue = (bytes: Buffer) => {
      if (!isShared)
        return deliver(to, bytes)
      queue.waiting.push(bytes)
      queue.size += bytes.length
      if (!queues.includes(queue))
        queues.push(queue)
      if (queue.size > MAX_WAITING_BYTES)
        from.pause()
    }
    from.on('data', (bytes) => {
      for (let at = 0; at < bytes.length; at += CHUNK_SIZE)
        enqueue(bytes.subarray(at, at + CHUNK_SIZE))
    })
    from.on('end', () => enqueue(Buffer.alloc(0)))
    from.on('close', () => sockets.delete(from))
    from.on('error', () => to.destroy())
    sockets.add(from)
  }

  let allowed = 0
  let last = performance.now()
  const timer = setInterval(() => {
    const now = performance.now()
    allowed = Math.min(allowed + speed.bytesPerSecond * (now - last) / 1000, speed.bytesPerSecond)
    last = now
    while (queues.length && allowed > 0) {
      const load = queues.shift()!
      const bytes = load.waiting.shift()!
      allowed -= bytes.length
      load.size -= bytes.length
      deliver(load.to, bytes)
      if (load.waiting.length)
        queues.push(load)
      if (load.size < MAX_WAITING_BYTES)
        load.from.resume()
    }
  }, TICK_MS)

  const server = createServer((app) => {
    if (isCut)
      return app.destroy()
    const serverSocket = connect(serverPort, 'localhost')
    forward(app, serverSocket, false)
    forward(serverSocket, app, true)
  })
  await new Promise<void>(resolve => server.listen(0, 'localhost', resolve))
  const cut = () => {
    isCut = true
    queues = []
    sockets.forEach(socket => socket.destroy())
  }
  return {
    port: (server.address() as { port: number }).port,
    cut,
    restore(given) {
      speed = given
      isCut = false
    },
    close() {
      clearInterval(timer)
      cut()
      server.close()
    },
  }
}
