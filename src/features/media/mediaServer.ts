import type { RemoteParticipant } from 'livekit-client'
import type { DisplayableVideo } from './displayableVideo'
import type { OwnMedia } from './ownMedia'
import type { DeviceState } from './peer'
import { ConnectionState, DisconnectReason, LocalAudioTrack, Room, RoomEvent, Track } from 'livekit-client'
import { effectScope, shallowReactive, watch } from 'vue'
import { createQueue } from '@/common/flow/createQueue'
import { siteinfo } from '@/config/siteinfo'
import { onAppUnload } from '@/platform/appLifecycle'
import { isOwnMicrophoneAudible } from './tile'

const { Microphone, Camera, ScreenShare } = Track.Source

/** Sound, picture and device state received from another participant. Reactive: changes in place. */
interface RemoteMedia {
  sound?: MediaStreamTrack
  /** The participant's video: the shared screen while there is one, otherwise the camera */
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
  /** A participant has joined. Also called for those who were in the room before the user. */
  joined: (person: RemotePerson) => void
  left: (id: number) => void
  /** The connection is interrupted and reconnects by itself (`true`), or is restored (`false`). */
  reconnecting?: (isReconnecting: boolean) => void
  metadata?: (text: string) => void
  /** Data sent by the server, not by another participant */
  data?: (text: string) => void
  /**
   * The connection was lost. 'replaced': the same user has joined on another device; 'removed': the server has removed
   * the user
   */
  lost: (reason?: 'replaced' | 'removed') => void
}

export interface MediaServerSession {
  /** Sends the user's sound and picture to the others, and follows all changes of the devices. */
  publish: (own: OwnMedia) => void
  leave: () => void
}

const LOSS_REASONS: { [Reason in DisconnectReason]?: 'replaced' | 'removed' } = {
  [DisconnectReason.DUPLICATE_IDENTITY]: 'replaced',
  [DisconnectReason.PARTICIPANT_REMOVED]: 'removed',
}
const PUBLISH_RETRY_DELAY_MS = 2000

const connectedRooms = new Set<Room>()
// Replaces the client library's option `disconnectOnPageLeave`, which also reacts to `beforeunload`: browsers fire that
// when the user taps a phone number.
onAppUnload(() => connectedRooms.forEach(disconnect))

function disconnect(room: Room): void {
  room.disconnect(false).catch(error => console.debug('media server', error))
}

/**
 * Sends the user's sound and picture to the room, and follows all changes of the devices. Returns the function that
 * stops this.
 */
function publishDevices(room: Room, own: OwnMedia): () => void {
  const { localParticipant } = room
  const scope = effectScope(true)

  async function publish(track: MediaStreamTrack, source: Track.Source): Promise<void> {
    if (source !== Microphone)
      return void await localParticipant.publishTrack(track, { source })
    // Given a plain track, `publishTrack` would unmute it, so a muted microphone could be heard until the next change.
    const sound = new LocalAudioTrack(track, undefined, true)
    if (!isOwnMicrophoneAudible(own))
      await sound.mute()
    await localParticipant.publishTrack(sound, { source })
  }

  /** Publishes the current track of a microphone, camera or screen, and unpublishes the one that it replaces. */
  async function update(kind: Track.Kind, track: MediaStreamTrack | undefined, source: Track.Source): Promise<void> {
    // Publishes nothing without a connection, because the client library stops tracks that wait for it too long. They
    // are published on the event `Reconnected`.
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
    await (isOwnMicrophoneAudible(own) ? microphone?.unmute() : microphone?.mute())
  }

  const updatePicture = () => update(Track.Kind.Video, own.picture, own.isSharing ? ScreenShare : Camera)

  function publishOnChange(devices: () => unknown[], work: () => Promise<void>): () => void {
    const enqueueTask = createQueue()
    let retry: ReturnType<typeof setTimeout>
    // Retries outside the queue, so that muting the microphone doesn't wait for the retry.
    const enqueue = () => void enqueueTask(work).catch((error) => {
      console.error('publish', error)
      clearTimeout(retry)
      retry = setTimeout(() => scope.active && enqueue(), PUBLISH_RETRY_DELAY_MS)
    })
    watch(devices, enqueue, { immediate: true })
    room.on(RoomEvent.Reconnected, enqueue)
    return enqueue
  }
  scope.run(() => {
    const enqueueSoundUpdate = publishOnChange(() => [own.sound, isOwnMicrophoneAudible(own)], updateSound)
    // The server can unmute the microphone, too: mutes it again if the user has turned it off.
    room.on(RoomEvent.TrackUnmuted, (_, participant) => participant === localParticipant && enqueueSoundUpdate())
    publishOnChange(() => [own.picture, own.isSharing], updatePicture)
  })
  return () => scope.stop()
}

export async function joinMediaServer(token: string, listener: MediaServerListener): Promise<MediaServerSession> {
  const room = new Room({
    adaptiveStream: true,
    dynacast: true,
    publishDefaults: { simulcast: true },
    // The client library must not stop the app's tracks, because they're published again after a lost connection.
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

  /**
   * Reports participants who have joined or left. Does nothing while reconnecting, because the client library's own
   * list is empty then.
   */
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
    // A lost connection fires `ParticipantDisconnected` for everybody, right before `Reconnecting`. Checked a moment
    // later, they don't count as having left.
    .on(RoomEvent.ParticipantDisconnected, () => queueMicrotask(updatePeople))
    .on(RoomEvent.TrackSubscribed, (_track, _publication, participant) => readMedia(participant))
    .on(RoomEvent.TrackUnsubscribed, (_track, _publication, participant) => readMedia(participant))
    .on(RoomEvent.TrackMuted, (_, participant) => readMedia(participant as RemoteParticipant))
    .on(RoomEvent.TrackUnmuted, (_, participant) => readMedia(participant as RemoteParticipant))
    .on(RoomEvent.RoomMetadataChanged, text => listener.metadata?.(text))
    .on(RoomEvent.DataReceived, (bytes, participant, _kind, _topic, _encryption, identity) => {
      // Ignores data from participants, who could pretend to be the server.
      if (!participant && !identity)
        listener.data?.(new TextDecoder().decode(bytes))
    })
    .on(RoomEvent.Reconnecting, () => listener.reconnecting?.(true))
    .on(RoomEvent.Reconnected, () => {
      listener.reconnecting?.(false)
      updatePeople()
    })
    .on(RoomEvent.Disconnected, (reason) => {
      connectedRooms.delete(room)
      stopPublishing()
      if (hasJoined && !hasLeft)
        listener.lost(LOSS_REASONS[reason ?? DisconnectReason.UNKNOWN_REASON])
    })

  // `prepareConnection` isn't awaited: it only speeds up connecting, and unlike `connect` it has no timeout.
  room.prepareConnection(siteinfo.livekit_host, token)
  await room.connect(siteinfo.livekit_host, token)
  hasJoined = true
  connectedRooms.add(room)
  if (room.metadata)
    listener.metadata?.(room.metadata)
  updatePeople()

  return {
    publish(own) {
      if (connectedRooms.has(room))
        stopPublishing = publishDevices(room, own)
    },
    leave() {
      hasLeft = true
      stopPublishing()
      disconnect(room)
    },
  }
}
