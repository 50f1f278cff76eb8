import type { RemoteParticipant } from 'livekit-client'
import type { OwnMedia } from './ownMedia'
import type { DeviceState } from './peer'
import type { DisplayableVideo } from './picture'
import { ConnectionState, DisconnectReason, LocalAudioTrack, Room, RoomEvent, Track } from 'livekit-client'
import { effectScope, shallowReactive, watch } from 'vue'
import { createQueue } from '@/common/flow/createQueue'
import { siteinfo } from '@/config/siteinfo'
import { beforePageCloses } from '@/platform/appLifecycle'
import { isAudible } from './tile'

const { Microphone, Camera, ScreenShare } = Track.Source

/** What is received from another participant. Reactive: changes in place. */
interface RemoteMedia {
  sound?: MediaStreamTrack
  /** The shared screen while there is one, otherwise the camera */
  picture?: DisplayableVideo
  devices?: DeviceState
  link: 'connected'
}

export interface RemotePerson {
  readonly id: number
  readonly name: string
  readonly state: Readonly<RemoteMedia>
}

export interface MediaServerListener {
  /** Also called for people who are in the room already */
  joined: (person: RemotePerson) => void
  left: (id: number) => void
  /** The connection is interrupted and reconnects by itself (`true`), or is restored (`false`). */
  reconnecting?: (isReconnecting: boolean) => void
  metadata?: (text: string) => void
  /** Data sent by the server, not by another participant */
  data?: (text: string) => void
  /** The connection was lost. `isReplaced`: because the same user has joined on another device */
  lost: (isReplaced: boolean) => void
}

export interface MediaServerSession {
  /** Publishes the user's devices and keeps them up to date. */
  publish: (own: OwnMedia) => void
  leave: () => void
}

const connected = new Set<Room>()
// The client's own option would also disconnect on `beforeunload`, which browsers fire when a phone number is tapped.
beforePageCloses(() => connected.forEach(disconnect))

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
    // `publishTrack` would unmute a plain track, so a muted microphone could be heard until the next change.
    const sound = new LocalAudioTrack(track, undefined, true)
    if (!isAudible(own))
      await sound.mute()
    await localParticipant.publishTrack(sound, { source })
  }

  /** Publishes or unpublishes a track so that it matches the user's devices. */
  async function update(kind: Track.Kind, track: MediaStreamTrack | undefined, source: Track.Source): Promise<void> {
    // The client stops tracks that wait too long for the connection. The `Reconnected` event calls this again.
    if (room.state !== ConnectionState.Connected)
      return
    const published = [...localParticipant.trackPublications.values()].find(publication => publication.kind === kind)
    const isPublished = published?.track?.mediaStreamTrack === track && published?.source === source
    if (published?.track && !isPublished)
      await localParticipant.unpublishTrack(published.track, false)
    if (track?.readyState === 'live' && !isPublished)
      await publish(track, source)
  }

  async function updateSound(): Promise<void> {
    await update(Track.Kind.Audio, own.sound, Microphone)
    const microphone = localParticipant.getTrackPublication(Microphone)
    await (isAudible(own) ? microphone?.unmute() : microphone?.mute())
  }

  const updatePicture = () => update(Track.Kind.Video, own.picture, own.isSharing ? ScreenShare : Camera)

  function publishOnChange(devices: () => unknown[], work: () => Promise<void>): void {
    const enqueueTask = createQueue()
    const enqueue = () => enqueueTask(work).catch(error => console.error('publish', error))
    watch(devices, enqueue, { immediate: true })
    room.on(RoomEvent.Reconnected, enqueue)
  }
  scope.run(() => {
    publishOnChange(() => [own.sound, isAudible(own)], updateSound)
    publishOnChange(() => [own.picture, own.isSharing], updatePicture)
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

  /** Reports people who have joined or left. Does nothing while reconnecting, because the client's own list is empty then. */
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
      // Ignores data from participants, who could pretend to be somebody else.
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
