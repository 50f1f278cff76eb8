import type { Socket } from 'node:net'
import { Buffer } from 'node:buffer'
import { connect, createServer } from 'node:net'

/** What a line carries in one go. Everybody who waits has a turn before anybody has a second one. */
const PACKET = 1400
/** A sender stops when so much of it waits. */
const ROOM = 16 * PACKET
const TICK_MS = 5

export interface Slowness {
  roundTrip: number
  bytesPerSecond: number
}

/** What comes over one connection and waits for its turn */
interface Load {
  from: Socket
  to: Socket
  waiting: Buffer[]
  size: number
}

export interface Line {
  port: number
  /** Nothing gets through, and nobody connects. */
  cut: () => void
  /** Stands again, now slow */
  mend: (slowness: Slowness) => void
  close: () => void
}

/** A line to a local server, which is quick until it is told otherwise. All connections share what comes from the server. */
export async function slowLine(serverPort: number): Promise<Line> {
  const sockets = new Set<Socket>()
  let isCut = false
  let slowness: Slowness = { roundTrip: 0, bytesPerSecond: Infinity }
  let loads: Load[] = []

  /** No bytes are the end. */
  const deliver = (to: Socket, bytes: Buffer) => void setTimeout(() => bytes.length ? to.write(bytes) : to.end(), slowness.roundTrip / 2)

  function carry(from: Socket, to: Socket, isShared: boolean) {
    const load: Load = { from, to, waiting: [], size: 0 }
    const take = (bytes: Buffer) => {
      if (!isShared)
        return deliver(to, bytes)
      load.waiting.push(bytes)
      load.size += bytes.length
      if (!loads.includes(load))
        loads.push(load)
      if (load.size > ROOM)
        from.pause()
    }
    from.on('data', (bytes) => {
      for (let at = 0; at < bytes.length; at += PACKET)
        take(bytes.subarray(at, at + PACKET))
    })
    from.on('end', () => take(Buffer.alloc(0)))
    from.on('close', () => sockets.delete(from))
    from.on('error', () => to.destroy())
    sockets.add(from)
  }

  let allowed = 0
  let last = performance.now()
  const ticking = setInterval(() => {
    const now = performance.now()
    allowed = Math.min(allowed + slowness.bytesPerSecond * (now - last) / 1000, slowness.bytesPerSecond)
    last = now
    while (loads.length && allowed > 0) {
      const load = loads.shift()!
      const bytes = load.waiting.shift()!
      allowed -= bytes.length
      load.size -= bytes.length
      deliver(load.to, bytes)
      if (load.waiting.length)
        loads.push(load)
      if (load.size < ROOM)
        load.from.resume()
    }
  }, TICK_MS)

  const server = createServer((app) => {
    if (isCut)
      return app.destroy()
    const far = connect(serverPort, 'localhost')
    carry(app, far, false)
    carry(far, app, true)
  })
  await new Promise<void>(resolve => server.listen(0, 'localhost', resolve))
  const cut = () => {
    isCut = true
    loads = []
    sockets.forEach(socket => socket.destroy())
  }
  return {
    port: (server.address() as { port: number }).port,
    cut,
    mend(given) {
      slowness = given
      isCut = false
    },
    close() {
      clearInterval(ticking)
      cut()
      server.close()
    },
  }
}
