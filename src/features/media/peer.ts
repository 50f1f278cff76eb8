import type { EffectScope } from 'vue'
import type { OwnMedia } from './ownMedia'
import type { Signal } from '@/wire/signal'
import { effectScope, shallowReactive, watch } from 'vue'
import { createQueue } from '@/common/flow/createQueue'
import { tryParseJson } from '@/common/json'
import { siteinfo } from '@/config/siteinfo'
import { onAppEvent } from '@/frame/appEvents'

/** Which devices the other side of the call has turned on */
export interface DeviceState {
  isMicrophoneOn: boolean
  isCameraOn: boolean
  isSharing: boolean
}

export interface PeerOptions {
  own: OwnMedia
  hasPicture: boolean
  /** When both sides send an offer at the same time: whether this side gives up its own and accepts the other's */
  polite: boolean
  send: (signal: Signal) => Promise<unknown>
}

export interface PeerState {
  /**
   * 'broken': the connection is interrupted and reconnects by itself; the call decides how long to wait. 'gone': the
   * other side has closed the connection.
   */
  link: 'joining' | 'connected' | 'broken' | 'gone'
  sound?: MediaStreamTrack
  picture?: MediaStreamTrack
  /** The devices that the other side has turned on; undefined until it has reported them */
  devices?: DeviceState
  /** The call's duration in seconds, as reported by the side that hung up */
  seconds?: number
}

/**
 * An offer is sent again at this interval until it's answered, because offer or answer may get lost when the signalling
 * connection breaks.
 */
const OFFER_INTERVAL_MS = 3000
const RESTART_INTERVAL_MS = 5000
/** After hanging up, the connection stays open for this long, so that the last message is still sent. */
export const CLOSE_DELAY_MS = 250
/**
 * When the other side has closed the connection, waits this long before reporting it: the server's hang-up message may
 * still arrive, and it contains the reason.
 */
const GONE_DELAY_MS = 1000

/** Offers TURN servers over TCP, too, because some networks block UDP. */
const iceServers = (): RTCIceServer[] => siteinfo.iceServers.map(({ uri, username, password }) =>
  ({ urls: uri.startsWith('turn:') ? [uri, `${uri}?transport=tcp`] : uri, username, credential: password }))

const ufragOf = (text: string) => /ufrag:? ?([\w+/]+)/.exec(text)?.[1]

/**
 * Rejects if not even a new connection can parse the offer. Checked before the connection is replaced, because an
 * invalid offer must not end a working one.
 */
async function ensureValidOffer(offer: RTCSessionDescriptionInit): Promise<void> {
  const trial = new RTCPeerConnection()
  try {
    await trial.setRemoteDescription(offer)
  }
  finally {
    trial.close()
  }
}

/**
 * A connection to another person's phone or browser. Transmits sound and video in both directions, and whether
 * microphone, camera and screen sharing are on.
 */
export class Peer {
  readonly state = shallowReactive<PeerState>({ link: 'joining' })

  private connection: RTCPeerConnection
  private dataChannel!: RTCDataChannel
  /** Network addresses of the other side (ICE candidates) that arrived before the offer or answer they belong to */
  private earlyCandidates: RTCIceCandidateInit[] = []
  private readonly enqueue = createQueue()
  private readonly scope: EffectScope = effectScope(true)
  private readonly stopNetworkListener: () => void
  private timer?: ReturnType<typeof setTimeout>
  private isClosed = false

  constructor(private readonly options: PeerOptions) {
    this.connection = this.open()
    const { own } = options
    this.scope.run(() => {
      watch(() => [own.sound, own.picture], () => this.updateTracks(), { flush: 'sync' })
      watch(() => [own.isMicrophoneOn, own.isSilenced, own.isCameraOn, own.isSharing], () => this.sendState(), { flush: 'sync' })
    })
    this.stopNetworkListener = onAppEvent('networkBack', () => this.restart())
  }

  /** Sends the first offer, unless the other side's has already arrived. */
  connect(): Promise<void> {
    return this.enqueue(async () => {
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

  receiveSignal(signal: Signal): Promise<void> {
    return this.enqueue(async () => {
      if (this.isClosed)
        return
      try {
        if (signal.kind === 'offer')
          await this.applyOffer(signal.sdp)
        else if (signal.kind === 'answer')
          await this.applyAnswer(signal.sdp)
        else
          await this.addCandidate(signal.candidate)
      }
      catch (error) {
        // An invalid signal must not end the call: the next offer repairs the connection.
        console.debug('peer', signal.kind, error)
      }
    })
  }

  /** Closes the connection and tells the other side the call's duration, so that both display the same. */
  close(seconds = 0): void {
    if (this.isClosed)
      return
    if (this.dataChannel.readyState === 'open')
      this.dataChannel.send(JSON.stringify({ seconds }))
    this.isClosed = true
    clearTimeout(this.timer)
    this.stopNetworkListener()
    this.scope.stop()
    setTimeout(() => this.connection.close(), CLOSE_DELAY_MS)
    this.state.sound = this.state.picture = undefined
  }

  private open(): RTCPeerConnection {
    const connection = new RTCPeerConnection({ iceServers: iceServers(), bundlePolicy: 'max-bundle' })
    const { state } = this
    connection.onicecandidate = ({ candidate }) => candidate && this.send({ kind: 'ice', candidate: candidate.toJSON() })
    connection.ontrack = ({ track }) => state[track.kind === 'audio' ? 'sound' : 'picture'] = track
    connection.onconnectionstatechange = () => connection === this.connection && this.onConnectionState(connection.connectionState)
    const dataChannel = connection.createDataChannel('devices', { negotiated: true, id: 0 })
    this.dataChannel = dataChannel
    dataChannel.onopen = () => {
      this.sendState()
      dataChannel.onclose = () => setTimeout(() => dataChannel === this.dataChannel && !this.isClosed && (state.link = 'gone'), GONE_DELAY_MS)
    }
    dataChannel.onmessage = ({ data }) => this.receiveState(tryParseJson<Partial<DeviceState & { seconds: number }>>(data) ?? {})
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
    setTimeout(() => this.sendOffer(connection), OFFER_INTERVAL_MS)
  }

  private async applyOffer(sdp: string): Promise<void> {
    const offer = { type: 'offer', sdp } as const
    if (this.connection.signalingState === 'have-local-offer') {
      if (!this.options.polite)
        return
      // This side's own first offer, if never answered, can't be rolled back cleanly: starts again with a new
      // connection.
      if (!this.connection.currentRemoteDescription) {
        await ensureValidOffer(offer)
        this.replaceConnection()
      }
    }
    try {
      await this.connection.setRemoteDescription(offer)
    }
    catch {
      await ensureValidOffer(offer)
      // A valid offer that doesn't fit this connection: the other person has restarted the app.
      this.replaceConnection()
      await this.connection.setRemoteDescription(offer)
    }
    const stream = new MediaStream()
    for (const transceiver of this.connection.getTransceivers()) {
      if (transceiver.currentDirection)
        continue
      transceiver.direction = 'sendrecv'
      transceiver.sender.setStreams?.(stream)
    }
    this.updateTracks()
    await this.addEarlyCandidates()
    await this.connection.setLocalDescription()
    this.send({ kind: 'answer', sdp: this.connection.localDescription!.sdp })
  }

  private async applyAnswer(sdp: string): Promise<void> {
    if (this.connection.signalingState !== 'have-local-offer')
      return
    await this.connection.setRemoteDescription({ type: 'answer', sdp })
    await this.addEarlyCandidates()
  }

  private async addCandidate(candidate: RTCIceCandidateInit): Promise<void> {
    const { remoteDescription } = this.connection
    const ufrag = ufragOf(candidate.candidate ?? '')
    if (remoteDescription && (!ufrag || ufragOf(remoteDescription.sdp) === ufrag))
      await this.connection.addIceCandidate(candidate)
    else
      this.earlyCandidates.push(candidate)
  }

  private async addEarlyCandidates(): Promise<void> {
    for (const candidate of this.earlyCandidates.splice(0))
      await this.addCandidate(candidate)
  }

  private replaceConnection(): void {
    this.connection.close()
    this.connection = this.open()
  }

  /**
   * Sends the user's current sound and picture. Where there is no track, the transceiver stays open for a later one.
   */
  private updateTracks(): void {
    const { sound, picture } = this.options.own
    for (const { sender, receiver } of this.connection.getTransceivers()) {
      const track = (receiver.track.kind === 'audio' ? sound : picture) ?? null
      if (sender.track !== track)
        sender.replaceTrack(track).catch(error => console.debug('track', error))
    }
  }

  private receiveState({ isMicrophoneOn, isCameraOn, isSharing, seconds }: Partial<DeviceState & { seconds: number }>): void {
    if (Number.isSafeInteger(seconds))
      this.state.seconds = seconds
    else
      this.state.devices = { isMicrophoneOn: isMicrophoneOn === true, isCameraOn: isCameraOn === true, isSharing: isSharing === true }
  }

  private sendState(): void {
    const { isMicrophoneOn, isSilenced, isCameraOn, isSharing } = this.options.own
    if (this.dataChannel.readyState === 'open')
      this.dataChannel.send(JSON.stringify({ isMicrophoneOn: isMicrophoneOn && !isSilenced, isCameraOn, isSharing } satisfies DeviceState))
  }

  private onConnectionState(connectionState: RTCPeerConnectionState): void {
    if (connectionState === 'connected') {
      clearTimeout(this.timer)
      this.state.link = 'connected'
    }
    else if ((connectionState === 'disconnected' || connectionState === 'failed') && this.state.link !== 'broken') {
      this.state.link = 'broken'
      // After an interruption, one side restarts the connection at once, the other only if that has failed, so that the
      // restarts don't collide.
      this.scheduleRestart(this.options.polite ? RESTART_INTERVAL_MS : 0)
    }
  }

  private scheduleRestart(ms: number): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => {
      this.restart()
      this.scheduleRestart(RESTART_INTERVAL_MS)
    }, ms)
  }

  /** Reconnects by another network path, for example after the phone changed its network. */
  private restart(): void {
    this.enqueue(async () => {
      const { connection } = this
      // An unanswered offer is repeated anyway, so the connection needn't be restarted.
      if (this.isClosed || connection.signalingState !== 'stable' || !connection.currentRemoteDescription)
        return
      connection.restartIce()
      await this.offer()
    }).catch(error => console.debug('restart', error))
  }
}
