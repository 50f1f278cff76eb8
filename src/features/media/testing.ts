import type { EventEmitter } from 'node:events'
import { vi } from 'vitest'
import { siteinfo } from '@/config/siteinfo'

/** A microphone or camera track without a device */
export class FakeTrack extends EventTarget {
  enabled = true
  readyState = 'live'
  readonly muted = false
  readonly id = String(Math.random())
  constructor(readonly kind: 'audio' | 'video') {
    super()
  }

  getConstraints = () => ({})
  getSettings = () => ({ width: 640, height: 480 })
  stop = () => void (this.readyState = 'ended')
}

class FakeStream extends EventTarget {
  constructor(readonly tracks: FakeTrack[], readonly id = '') {
    super()
  }

  getTracks = () => this.tracks
}

interface Published {
  source: number
  isMuted: boolean
  track?: FakeTrack
}

export interface FakeParticipant {
  identity: string
  name?: string
}

const infoOf = ({ identity, name }: FakeParticipant, tracks: object[] = []) =>
  ({ sid: `PA_${identity}`, identity, name, tracks, dataTracks: [], attributes: {}, state: 2, version: 0, metadata: '', permission: { canPublish: true, canPublishSources: [] } })

const SOURCES = ['', 'camera', 'microphone', 'screen']

interface FakeRoom {
  metadata: string
  people: FakeParticipant[]
}

const joinResponse = ({ metadata, people }: FakeRoom) =>
  ({ participant: infoOf({ identity: 'me' }), otherParticipants: people.map(person => infoOf(person)), enabledPublishCodecs: [], room: { sid: 'RM', name: 'room', metadata } })

/** The server side of a connection to a fake media server. The client is the real one. */
export class FakeConnection {
  isOpen = true
  /** The values that `received` had each time a track was published or removed */
  readonly history: Record<string, boolean>[] = []
  /** The server refuses the next track that the user publishes. */
  failsNextTrack = false
  private readonly published = new Map<string, Published>()
  private version = 0

  constructor(readonly token: string, private readonly engine: EventEmitter, private readonly room: FakeRoom) {
    const { published } = this
    Object.assign(engine, {
      pcManager: { currentState: 2, publisher: { getTransceivers: () => [] } },
      addTrack: async ({ cid, muted, source, type }: { cid: string, muted: boolean, source: number, type: number }) => {
        if (this.failsNextTrack) {
          this.failsNextTrack = false
          throw new Error('not published')
        }
        published.set(cid, { source, isMuted: muted })
        return { sid: cid, muted, source, type, name: '', audioFeatures: [], layers: [], codecs: [] }
      },
      createSender: async ({ mediaStreamTrack: track }: { mediaStreamTrack: FakeTrack }) => {
        published.get(track.id)!.track = track
        return { track, getParameters: () => ({ encodings: [] }), getStats: async () => new Map() }
      },
      removeTrack: ({ track }: { track: FakeTrack }) => published.delete(track.id),
      updateMuteStatus: (id: string, isMuted: boolean) => published.get(id)!.isMuted = isMuted,
      negotiate: async () => void this.history.push(this.received),
      close: async () => void (this.isOpen = false),
    })
  }

  /** The user's published tracks by source, and whether they can be heard or seen */
  get received(): Record<string, boolean> {
    return Object.fromEntries([...this.published.values()].flatMap(({ source, track, isMuted }) => track ? [[SOURCES[source], track.readyState === 'live' && track.enabled && !isMuted]] : []))
  }

  joins(person: FakeParticipant): void {
    this.room.people.push(person)
    this.engine.emit('participantUpdate', [infoOf(person)])
  }

  leaves(person: FakeParticipant): void {
    this.room.people = this.room.people.filter(other => other !== person)
    this.engine.emit('participantUpdate', [{ ...infoOf(person), state: 3 }])
  }

  /** Publishes tracks of another participant, by their sources. */
  publishes(person: FakeParticipant, ...sources: string[]): void {
    const tracks = sources.map(name => ({ sid: `TR_${person.identity}${name}`, type: name === 'microphone' ? 0 : 1, source: SOURCES.indexOf(name), muted: false, name: '', layers: [], codecs: [], audioFeatures: [], packetTrailerFeatures: [] }))
    this.engine.emit('participantUpdate', [{ ...infoOf(person, tracks), version: ++this.version }])
    for (const { sid, type } of tracks) {
      const track = new FakeTrack(type ? 'video' : 'audio')
      this.engine.emit('mediaTrackAdded', track, new FakeStream([track], `PA_${person.identity}|${sid}`), { getStats: async () => new Map() })
    }
  }

  /** Unmutes all tracks that the user has published. */
  unmutesUser(): void {
    this.published.forEach((_, id) => this.engine.emit('remoteMute', id, false))
  }

  sends(text: string, from = ''): void {
    this.engine.emit('dataPacketReceived', { kind: 0, participantIdentity: from, value: { case: 'user', value: { payload: new TextEncoder().encode(text) } } }, 0)
  }

  /** Simulates a lost connection, from which the client recovers by itself when the returned function is called. */
  interrupt(): () => void {
    this.engine.emit('restarting')
    return () => {
      this.engine.emit('signalRestarted', joinResponse(this.room), new AbortController().signal)
      setTimeout(() => this.engine.emit('restarted'))
    }
  }

  /** Simulates that the client has given up reconnecting or the server has closed the connection. */
  end(reason?: number): void {
    this.isOpen = false
    this.engine.emit('disconnected', reason)
  }
}

/** Simulates a media server beneath the real client library, so that tests run all code above the library's engine. */
export async function fakeMediaServer(room: FakeRoom) {
  const connections: FakeConnection[] = []
  const page = new EventTarget()
  vi.stubGlobal('window', page)
  vi.stubGlobal('document', Object.assign(new EventTarget(), { visibilityState: 'visible' }))
  vi.stubGlobal('navigator', { userAgent: 'Chrome/130.0' })
  vi.stubGlobal('MediaStreamTrack', FakeTrack)
  vi.stubGlobal('MediaStream', FakeStream)
  vi.stubGlobal('RTCPeerConnection', class { addTrack() {} })
  vi.stubGlobal('fetch', async () => {})
  Object.assign(siteinfo, { livekit_host: 'wss://media.test' })

  const { Room, setLogLevel } = await import('livekit-client')
  setLogLevel('silent')
  Object.assign(Object.getPrototypeOf(new Room().engine), {
    async join(this: any, _url: string, token: string) {
      const connection = new FakeConnection(token, this, room)
      connections.push(connection)
      this._isClosed = false
      Object.defineProperty(this.client, 'currentState', { value: 1 })
      this.client.sendRequest = async () => {}
      return { joinResponse: joinResponse(room), serverInfo: { version: '1.9.0' } }
    },
    waitForPCInitialConnection: async () => {},
    verifyTransport: () => true,
  })
  return { connections, page }
}
