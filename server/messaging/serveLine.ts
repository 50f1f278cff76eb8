import type { WebSocket } from 'ws'
import { readJson } from '@/common/json'

/** So many bytes may be on their way to a device. One that takes nothing in would fill the memory with what others say to it. */
const MOST_ON_WAY = 16 * 1024 * 1024

export function say(socket: WebSocket, heard: object): void {
  if (socket.bufferedAmount > MOST_ON_WAY)
    socket.terminate()
  else
    socket.send(JSON.stringify(heard))
}

/** Hears one connection until it ends or has been silent for too long. Whatever a stranger says ends this connection at most, never the server. */
export function serveLine<Said extends object>(socket: WebSocket, patienceMs: number, hear: (said: Said) => void, leave: () => void): void {
  const silence = setTimeout(() => socket.terminate(), patienceMs)
  socket.on('message', (text) => {
    silence.refresh()
    try {
      const said = readJson<Said>(String(text))
      if (said)
        hear(said)
    }
    catch (error) {
      console.error('channel', error)
      socket.terminate()
    }
  })
  socket.on('close', () => {
    clearTimeout(silence)
    leave()
  })
  socket.on('error', () => socket.terminate())
}
