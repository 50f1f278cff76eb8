import type { RemoteParticipant } from 'livekit-client'
import type { OwnMedia } from './ownMedia'
import type { Devices } from './peer'
import type { Picture } from './picture'
import { ConnectionState, DisconnectReason, LocalAudioTrack, Room, RoomEvent, Track } from 'livekit-client'
import { effectScope, shallowReactive, watch } from 'vue'
import { turns } from '@/common/flow/turns'
import { siteinfo } from '@/config/siteinfo'
import { whenClosing } from '@/platform/life'
import { isHeard } from './tile'

const { Microphone, Camera, ScreenShare } = Track.Source

/** What is received of somebody else in the room. Changes in place. */
interface RemoteMedia {
  sound?: MediaStreamTrack
  /** The camera's, or the screen's while that is shared */
  picture?: Picture
  devices?: Devices
  link: 'connected'
}

export interface RemotePerson {
  readonly id: number
  readonly name: string
  readonly state: Readonly<RemoteMedia>
}

export interface MediaServerListener {
  /** Also called for those who are in the room already. */
  joined: (person: RemotePerson) => void
  left: (id: number) => void
  /** The client reconnects by itself (`true`), and has succeeded (`false`). */
  reconnecting?: (isReconnecting: boolean) => void
  metadata?: (text: string) => void
  /** Data that the server has sent, not another participant */
  data?: (text: string) => void
  /** The connection has ended and nobody here wanted that. `isReplaced`: the same user has joined once more. */
  lost: (isReplaced: boolean) => void
}

export interface MediaServerSession {
  /** Sends the user's devices as they are, from now on. */
  publish: (own: OwnMedia) => void
  leave: () => void
}

const connected = new Set<Room>()
// The client would also disconnect on `beforeunload`, which a tapped phone number fires, too.
whenClosing(() => connected.forEach(disconnect))

function disconnect(room: Room): void {
  room.disconnect(false).catch(error => console.debug('media server', error))
}

/** Publishes the user's devices and keeps the room up to date with them. Returns the function that stops this. */
function publishDevices(room: Room, own: OwnMedia): () => void {
  const { localParticipant } = room
  const scope = effectScope(true)

  async function publish(track: MediaStreamTrack, source: Track.Source): Promise<void> {
    if (source !== Microphone)
      return void await localParticipant.publishTrack(track, { source })
    // `publishTrack` enables a plain track: a muted microphone would be heard until the next change.
    const sound = new LocalAudioTrack(track, undefined, true)
    if (!isHeard(own))
      await sound.mute()
    await localParticipant.publishTrack(sound, { source })
  }

  /** Compares what is published with the devices as they are by now. */
  async function update(kind: Track.Kind, track: MediaStreamTrack | undefined, source: Track.Source): Promise<void> {
    // The client stops a track that waits too long for the connection. `Reconnected` leads here again.
    if (room.state !== ConnectionState.Connected)
      return
    const former = [...localParticipant.trackPublications.values()].find(publication => publication.kind === kind)
    const isPublished = former?.track?.mediaStreamTrack === track && former?.source === source
    if (former?.track && !isPublished)
      await localParticipant.unpublishTrack(former.track, false)
    if (track?.readyState === 'live' && !isPublished)
      await publish(track, source)
  }

  async function updateSound(): Promise<void> {
    await update(Track.Kind.Audio, own.sound, Microphone)
    const microphone = localParticipant.getTrackPublication(Microphone)
    await (isHeard(own) ? microphone?.unmute() : microphone?.mute())
  }

  const updatePicture = () => update(Track.Kind.Video, own.picture, own.isSharing ? ScreenShare : Camera)

  function follow(devices: () => unknown[], work: () => Promise<void>): void {
    const inTurn = turns()
    const enqueue = () => inTurn(work).catch(error => console.error('publish', error))
    watch(devices, enqueue, { immediate: true })
    room.on(RoomEvent.Reconnected, enqueue)
  }
  scope.run(() => {
    follow(() => [own.sound, isHeard(own)], updateSound)
    follow(() => [own.picture, own.isSharing], updatePicture)
  })
  return () => scope.stop()
}

export async function joinMediaServer(token: string, listener: MediaServerListener): Promise<MediaServerSession> {
  const room = new Room({
    adaptiveStream: true,
    dynacast: true,
    publishDefaults: { simulcast: true },
    // The tracks belong to the app, which publishes them again after a lost connection.
    stopLocalTrackOnUnpublish: false,
    disconnectOnPageLeave: false,
  })
  const people = new Map<string, RemoteMedia>()
  let stopPublishing = () => {}
  let hasJoined = false
  let hasLeft = false

  function readMedia(participant: RemoteParticipant): void {
    const state = people.get(participant.identity)
    if (!state)
      return
    const { isMicrophoneEnabled: isMicrophoneOn, isCameraEnabled: isCameraOn, isScreenShareEnabled: isSharing } = participant
    state.devices = { isMicrophoneOn, isCameraOn, isSharing }
    state.sound = participant.getTrackPublication(Microphone)?.track?.mediaStreamTrack
    state.picture = participant.getTrackPublication(isSharing ? ScreenShare : Camera)?.track
  }

  /** Tells who has joined or left. While the client reconnects, its own list is empty. */
  function updatePeople(): void {
    if (hasLeft || room.state !== ConnectionState.Connected)
      return
    for (const identity of people.keys()) {
      if (!room.remoteParticipants.has(identity) && people.delete(identity))
        listener.left(Number(identity))
    }
    for (const [identity, participant] of room.remoteParticipants) {
      const isNew = !people.has(identity)
      if (isNew)
        people.set(identity, shallowReactive<RemoteMedia>({ link: 'connected' }))
      readMedia(participant)
      if (isNew)
        listener.joined({ id: Number(identity), name: participant.name ?? '', state: people.get(identity)! })
    }
  }

  room
    .on(RoomEvent.ParticipantConnected, updatePeople)
    // Losing the connection fires this for everybody, right before `Reconnecting`.
    .on(RoomEvent.ParticipantDisconnected, () => queueMicrotask(updatePeople))
    .on(RoomEvent.TrackSubscribed, (_track, _publication, participant) => readMedia(participant))
    .on(RoomEvent.TrackUnsubscribed, (_track, _publication, participant) => readMedia(participant))
    .on(RoomEvent.TrackMuted, (_, participant) => readMedia(participant as RemoteParticipant))
    .on(RoomEvent.TrackUnmuted, (_, participant) => readMedia(participant as RemoteParticipant))
    .on(RoomEvent.RoomMetadataChanged, text => listener.metadata?.(text))
    .on(RoomEvent.DataReceived, (bytes, participant, _kind, _topic, _encryption, identity) => {
      // A participant could claim anything in the name of others.
      if (!participant && !identity)
        listener.data?.(new TextDecoder().decode(bytes))
    })
    .on(RoomEvent.Reconnecting, () => listener.reconnecting?.(true))
    .on(RoomEvent.Reconnected, () => {
      listener.reconnecting?.(false)
      updatePeople()
    })
    .on(RoomEvent.Disconnected, (reason) => {
      connected.delete(room)
      stopPublishing()
      if (hasJoined && !hasLeft)
        listener.lost(reason === DisconnectReason.DUPLICATE_IDENTITY)
    })

  // Not awaited: it may hang for longer than the connection itself, which has a timeout.
  room.prepareConnection(siteinfo.livekit_host, token)
  await room.connect(siteinfo.livekit_host, token)
  hasJoined = true
  connected.add(room)
  if (room.metadata)
    listener.metadata?.(room.metadata)
  updatePeople()

  return {
    publish(own) {
      if (connected.has(room))
        stopPublishing = publishDevices(room, own)
    },
    leave() {
      hasLeft = true
      stopPublishing()
      disconnect(room)
    },
  }
}
