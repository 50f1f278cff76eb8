import type { EffectScope } from 'vue'
import type { OwnMedia } from './ownMedia'
import type { Signal } from '@/wire/signal'
import { effectScope, shallowReactive, watch } from 'vue'
import { turns } from '@/common/flow/turns'
import { readJson } from '@/common/json'
import { siteinfo } from '@/config/siteinfo'
import { onNews } from '@/frame/news'

/** What the other device shows of itself */
export interface Devices {
  isMicrophoneOn: boolean
  isCameraOn: boolean
  isSharing: boolean
}

export interface PeerOptions {
  own: OwnMedia
  hasPicture: boolean
  /** Gives way when both offer at once */
  polite: boolean
  send: (signal: Signal) => Promise<unknown>
}

export interface PeerState {
  /**
   * A broken line looks for another way by itself; how long that may take is up to its owner. It is gone when the
   * other side has let go.
   */
  link: 'joining' | 'connected' | 'broken' | 'gone'
  sound?: MediaStreamTrack
  picture?: MediaStreamTrack
  /** Missing until the other has said it */
  devices?: Devices
  /** How many seconds the call had for the one who hung up */
  seconds?: number
}

/** An offer or an answer may get lost with the connection that carried it. */
const OFFER_AGAIN_MS = 3000
const RESTART_AGAIN_MS = 5000
/** The last word still has to get through. */
export const PARTING_MS = 250
/** Whoever hangs up also says so by way of the server, and with the reason. */
const GONE_AFTER_MS = 1000

const iceServers = (): RTCIceServer[] => siteinfo.iceServers.map(({ uri, username, password }) => ({ urls: uri, username, credential: password }))

const ufragIn = (text: string) => /ufrag:? ?([\w+/]+)/.exec(text)?.[1]

/** A new connection can't read every text either: the one that stands isn't given up for such an offer. */
async function mustBeReadable(offer: RTCSessionDescriptionInit): Promise<void> {
  const trial = new RTCPeerConnection()
  try {
    await trial.setRemoteDescription(offer)
  }
  finally {
    trial.close()
  }
}

/** Sound, picture and the state of the devices, both ways between this device and one other */
export class Peer {
  readonly state = shallowReactive<PeerState>({ link: 'joining' })

  private connection: RTCPeerConnection
  private talk!: RTCDataChannel
  /** Network candidates that arrived before the offer or answer they belong to */
  private early: RTCIceCandidateInit[] = []
  private readonly inTurn = turns()
  private readonly scope: EffectScope = effectScope(true)
  private readonly unfollowNetwork: () => void
  private timer?: ReturnType<typeof setTimeout>
  private isClosed = false

  constructor(private readonly options: PeerOptions) {
    this.connection = this.open()
    const { own } = options
    this.scope.run(() => {
      watch(() => [own.sound, own.picture], () => this.attach(), { flush: 'sync' })
      watch(() => [own.isMicrophoneOn, own.isSilenced, own.isCameraOn, own.isSharing], () => this.tell(), { flush: 'sync' })
    })
    this.unfollowNetwork = onNews('networkBack', () => this.restart())
  }

  /** Speaks first, unless the other side has done so meanwhile. */
  begin(): Promise<void> {
    return this.inTurn(async () => {
      const { connection, options: { own, hasPicture } } = this
      if (this.isClosed || connection.remoteDescription)
        return
      const streams = [new MediaStream()]
      connection.addTransceiver(own.sound ?? 'audio', { streams })
      if (hasPicture)
        connection.addTransceiver(own.picture ?? 'video', { streams })
      await this.offer()
    })
  }

  take(signal: Signal): Promise<void> {
    return this.inTurn(async () => {
      if (this.isClosed)
        return
      try {
        if (signal.kind === 'offer')
          await this.takeOffer(signal.sdp)
        else if (signal.kind === 'answer')
          await this.takeAnswer(signal.sdp)
        else
          await this.takeCandidate(signal.candidate)
      }
      catch (error) {
        // One word that can't be understood costs nobody the call: the next offer mends it.
        console.debug('peer', signal.kind, error)
      }
    })
  }

  /** Lets go. The other side hears how long it was, so that both say the same of it. */
  close(seconds = 0): void {
    if (this.isClosed)
      return
    if (this.talk.readyState === 'open')
      this.talk.send(JSON.stringify({ seconds }))
    this.isClosed = true
    clearTimeout(this.timer)
    this.unfollowNetwork()
    this.scope.stop()
    setTimeout(() => this.connection.close(), PARTING_MS)
    this.state.sound = this.state.picture = undefined
  }

  private open(): RTCPeerConnection {
    const connection = new RTCPeerConnection({ iceServers: iceServers(), bundlePolicy: 'max-bundle' })
    const { state } = this
    connection.onicecandidate = ({ candidate }) => candidate && this.send({ kind: 'ice', candidate: candidate.toJSON() })
    connection.ontrack = ({ track }) => state[track.kind === 'audio' ? 'sound' : 'picture'] = track
    connection.onconnectionstatechange = () => connection === this.connection && this.follow(connection.connectionState)
    const talk = connection.createDataChannel('devices', { negotiated: true, id: 0 })
    this.talk = talk
    talk.onopen = () => {
      this.tell()
      talk.onclose = () => setTimeout(() => talk === this.talk && !this.isClosed && (state.link = 'gone'), GONE_AFTER_MS)
    }
    talk.onmessage = ({ data }) => this.listen(readJson<Partial<Devices & { seconds: number }>>(data) ?? {})
    return connection
  }

  private send(signal: Signal): void {
    if (!this.isClosed)
      this.options.send(signal).catch(error => console.debug('signal', signal.kind, error))
  }

  private async offer(): Promise<void> {
    const { connection } = this
    await connection.setLocalDescription()
    this.sendOffer(connection)
  }

  private sendOffer(connection: RTCPeerConnection): void {
    if (this.isClosed || connection !== this.connection || connection.signalingState !== 'have-local-offer')
      return
    this.send({ kind: 'offer', sdp: connection.localDescription!.sdp })
    setTimeout(() => this.sendOffer(connection), OFFER_AGAIN_MS)
  }

  private async takeOffer(sdp: string): Promise<void> {
    const offer = { type: 'offer', sdp } as const
    if (this.connection.signalingState === 'have-local-offer') {
      if (!this.options.polite)
        return
      // What stands in a first offer of our own would be in the way of the other's.
      if (!this.connection.currentRemoteDescription) {
        await mustBeReadable(offer)
        this.beginAnew()
      }
    }
    try {
      await this.connection.setRemoteDescription(offer)
    }
    catch {
      await mustBeReadable(offer)
      // The other app has started again.
      this.beginAnew()
      await this.connection.setRemoteDescription(offer)
    }
    const stream = new MediaStream()
    for (const transceiver of this.connection.getTransceivers()) {
      if (transceiver.currentDirection)
        continue
      transceiver.direction = 'sendrecv'
      transceiver.sender.setStreams?.(stream)
    }
    this.attach()
    await this.takeEarly()
    await this.connection.setLocalDescription()
    this.send({ kind: 'answer', sdp: this.connection.localDescription!.sdp })
  }

  private async takeAnswer(sdp: string): Promise<void> {
    if (this.connection.signalingState !== 'have-local-offer')
      return
    await this.connection.setRemoteDescription({ type: 'answer', sdp })
    await this.takeEarly()
  }

  private async takeCandidate(candidate: RTCIceCandidateInit): Promise<void> {
    const { remoteDescription } = this.connection
    const ufrag = ufragIn(candidate.candidate ?? '')
    if (remoteDescription && (!ufrag || ufragIn(remoteDescription.sdp) === ufrag))
      await this.connection.addIceCandidate(candidate)
    else
      this.early.push(candidate)
  }

  private async takeEarly(): Promise<void> {
    for (const candidate of this.early.splice(0))
      await this.takeCandidate(candidate)
  }

  private beginAnew(): void {
    this.connection.close()
    this.connection = this.open()
  }

  /** Whatever the user shows at the moment goes out; lines without anything stay for later. */
  private attach(): void {
    const { sound, picture } = this.options.own
    for (const { sender, receiver } of this.connection.getTransceivers()) {
      const track = (receiver.track.kind === 'audio' ? sound : picture) ?? null
      if (sender.track !== track)
        sender.replaceTrack(track).catch(error => console.debug('track', error))
    }
  }

  private listen({ isMicrophoneOn, isCameraOn, isSharing, seconds }: Partial<Devices & { seconds: number }>): void {
    if (Number.isSafeInteger(seconds))
      this.state.seconds = seconds
    else
      this.state.devices = { isMicrophoneOn: isMicrophoneOn === true, isCameraOn: isCameraOn === true, isSharing: isSharing === true }
  }

  private tell(): void {
    const { isMicrophoneOn, isSilenced, isCameraOn, isSharing } = this.options.own
    if (this.talk.readyState === 'open')
      this.talk.send(JSON.stringify({ isMicrophoneOn: isMicrophoneOn && !isSilenced, isCameraOn, isSharing } satisfies Devices))
  }

  private follow(connectionState: RTCPeerConnectionState): void {
    if (connectionState === 'connected') {
      clearTimeout(this.timer)
      this.state.link = 'connected'
    }
    else if ((connectionState === 'disconnected' || connectionState === 'failed') && this.state.link !== 'broken') {
      this.state.link = 'broken'
      // One of the two begins, the other only when nothing came of that.
      this.restartAfter(this.options.polite ? RESTART_AGAIN_MS : 0)
    }
  }

  private restartAfter(ms: number): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => {
      this.restart()
      this.restartAfter(RESTART_AGAIN_MS)
    }, ms)
  }

  /** Looks for another way, as after a change of the network. */
  private restart(): void {
    this.inTurn(async () => {
      const { connection } = this
      // An offer that waits for its answer is repeated anyway.
      if (this.isClosed || connection.signalingState !== 'stable' || !connection.currentRemoteDescription)
        return
      connection.restartIce()
      await this.offer()
    }).catch(error => console.debug('restart', error))
  }
}
