/*
 * Runs one user's time in a live room, from the first request to the final clean-up. Entry reads
 * the room's record, enters through the room engine, opens media and only then sets the phase to
 * 'in'. What is heard on the engine line goes through `hear`, while packets from the messaging
 * channel go to `giving`. Talk, seats, giving and order share one `visit` and write to its
 * reactive `state`. Steps that wait for the server ask `isOpen` again afterwards, because `end`
 * may have released timers, media, devices, watchers and line meanwhile.
 */
import type { RoomMedia } from './engine/media'
import type { Room, RoomEnd, RoomState } from './room'
import type { Moments, Visit } from './visit'
import type { ImRoomInfo, RoomExtend } from '@/wire/live'
import type { SocketPacket } from '@/wire/packet'
import type { EngineHeard, EngineSaid, RoomEntrance, RoomPresenceMessage } from '@/wire/roomEngine'
import mitt from 'mitt'
import { computed, effectScope, getCurrentInstance, onScopeDispose, shallowReactive, watch, watchEffect } from 'vue'
import { refusedWith } from '@/api/client'
import * as api from '@/api/live'
import { getUserInfo } from '@/api/login'
import * as engine from '@/api/roomEngine'
import { siteinfo } from '@/config/siteinfo'
import { useSpeaking } from '@/features/media/speaking'
import { onNews } from '@/frame/news'
import { toast } from '@/frame/overlays'
import { getAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { DIRECTION, ROOM, ROOM_OVER, SHUT_OUT, STREAM, VIEWERS } from '@/wire/live'
import { ROOM_BEAT_MS } from '@/wire/roomEngine'
import { LiveDevices } from './devices'
import { endBroadcast } from './ending'
import { openFilm } from './engine/film'
import { openRoomLine } from './engine/line'
import { gifts, loadGifts } from './gifts'
import { givingIn } from './giving'
import { orderIn } from './order'
import { seatsIn } from './seats'
import { playTracks } from './sounds'
import { talkIn } from './talk'

/**
 * The pause between two attempts to enter; without it `enterEngine` would hammer a server that is
 * failing.
 */
const AGAIN_MS = 2000
/** So long a picture may take to come before its anchor counts as away. */
const PATIENCE_MS = 6000

export interface StayOptions {
  /** A super user whom nobody sees */
  isHidden?: boolean
  /** What the anchor has opened before going on air */
  devices?: LiveDevices
}

export interface Stay extends Omit<Room, 'quit' | 'devices'> {
  devices: LiveDevices
  /**
   * Packets that arrive after the stay has ended are dropped.
   */
  hear: (packet: SocketPacket) => void
  /** The anchor is about to end the room: from now on nobody sees or hears him, however long the server takes. */
  hush: () => void
  /** Ends the stay, and with it everything that it has opened. */
  end: (end: RoomEnd) => void
}

/** Goes into a room. Whatever becomes of it, `state` tells. */
export function stayIn(id: number, { isHidden, devices = new LiveDevices() }: StayOptions = {}): Stay {
  // A signed-in user is a precondition: without one this throws before any timer or line exists.
  const me = { id: useUser().user!.id, name: useUser().user!.name }
  const isAnchor = id === me.id
  const moments = mitt<Moments>()
  // Detached, so it isn't stopped along with the component that happened to start the stay. Only
  // `hush` and `end` stop it.
  const scope = effectScope(true)
  // Intervals and timeouts lie in one set, since browsers let `clearInterval` clear either kind.
  const timers = new Set<ReturnType<typeof setInterval>>()
  // Only assignments to the top-level fields are noticed. Lists, sets and `figures` must be
  // replaced by new ones; a change inside them would update nothing.
  const state = shallowReactive<Visit['state']>({
    phase: 'entering',
    isManager: false,
    isSuper: false,
    isFollowing: true,
    isMirrored: false,
    isScreen: false,
    direction: 1,
    isAnchorAway: false,
    isAnchorMuted: false,
    figures: { seen: 0, total: 0, people: [], likes: 0, diamonds: 0 },
    lines: [],
    canSendDanmaku: isAnchor,
    seats: [],
    ownSeat: 0,
    ownMicrophone: 'open',
    applications: [],
    newApplications: 0,
    loud: new Set(),
    managers: [],
  })
  // Stays undefined until `openMedia` has run, so signals heard earlier are dropped.
  let media: RoomMedia | undefined
  let hasGreeted = false
  let hasBeenThere = false
  // Set by `hush`. It keeps `end` from ending the broadcast a second time and `closed` from
  // running twice.
  let isEnding = false

  const isOpen = () => state.phase === 'entering' || state.phase === 'in'
  const visit: Visit = {
    id,
    me,
    isAnchor,
    state,
    devices,
    moments,
    isOpen,
    // A failed round is only logged, and the interval goes on.
    every: (ms, work) => void timers.add(setInterval(async () => {
      try {
        await work()
      }
      catch (error) {
        console.debug('room', error)
      }
    }, ms)),
    after: (ms, work) => void timers.add(setTimeout(() => isOpen() && work(), ms)),
  }
  const talk = talkIn(visit)
  // Created inside the scope, so that its watchers stop with the others.
  const seats = scope.run(() => seatsIn(visit, talk))!
  const giving = givingIn(visit, talk)
  const order = orderIn(visit, talk)

  const whoIAm = () => ({ roomId: String(id), name: me.name || '匿名用户', grade: gifts.account?.grade ?? 0 })

  const line = openRoomLine({
    heard: heard => heard.roomId === id && isOpen() && hear(heard),
    bound() {
      // The line may be bound after the user has already left; nobody must be announced then.
      if (!isOpen())
        return
      // Only viewers announce themselves. `isHiding` becomes "1" for true and "0" for false, and
      // stays undefined when the option wasn't given.
      if (!isAnchor)
        line.say({ type: 1, data: { ...whoIAm(), avatar: getAvatar(me.id), isHiding: isHidden === undefined ? undefined : String(Number(isHidden)) } })
      // After a break the server may know another state of the room.
      if (hasGreeted && state.phase === 'in')
        comeBack()
      // Set only after the check above: the first binding is the normal entry, which `enter`
      // handles, and later ones mean a reconnection.
      hasGreeted = true
    },
  })

  // Who came and went is told on the messaging channel: what that has missed is asked for.
  const unfollow = onNews('channelStands', () => state.phase === 'in' && comeBack())

  const say = (said: EngineSaid) => line.say(said)
  visit.every(ROOM_BEAT_MS, () => say({ type: 3, data: { roomId: String(id), type: isAnchor ? 1 : 0, imGrade: gifts.account?.grade ?? 0, userName: me.name || '匿名用户' } } satisfies RoomPresenceMessage))

  function end(how: RoomEnd): void {
    // The first reason wins; later calls find the stay closed and change nothing.
    if (!isOpen())
      return
    // The goodbye has to be said before `line.close()` below.
    if (!isAnchor)
      say({ type: 2, data: whoIAm() })
    // An anchor who only goes away would leave an empty room on air.
    else if (how.by === 'user' && !isEnding)
      endBroadcast(state.info?.roomCode).catch(error => console.debug('end', error))
    // Written before the phase, so that whoever reacts to the phase finds the reason in place.
    state.end = how
    // For example, 'elsewhere' gives 'left', while 'kickedOut', 'over' or 'failure' gives 'ended'.
    // From here on `isOpen` is false.
    state.phase = how.by === 'user' || how.by === 'elsewhere' || how.by === 'anchor' ? 'left' : 'ended'
    timers.forEach(clearInterval)
    unfollow()
    media?.close()
    devices.close()
    scope.stop()
    line.close()
    // Cleared after the scope has stopped, as the effects in `follow` could otherwise fill it
    // again.
    state.picture = undefined
    state.loud = new Set()
  }

  function hush(): void {
    isEnding = true
    // The watchers go first: otherwise closing the devices would be noted in the room's record as
    // a muted microphone. Phase, timers and line stay as they are until `end`.
    scope.stop()
    devices.close()
    state.picture = undefined
  }

  /** Somebody else has ended the anchor's room. The figures are there all the same. */
  async function closed(): Promise<void> {
    if (isEnding)
      return
    toast('您的直播已被结束')
    hush()
    // When this fails the figures are undefined, but the stay ends all the same.
    const figures = await endBroadcast(state.info?.roomCode).catch(() => undefined)
    end({ by: 'anchor', figures })
  }

  function hear(heard: EngineHeard): void {
    switch (heard.hear) {
      case 'text':
        return talk.hear(heard.from, heard.number, heard.text)
      case 'signal':
        return media?.take(heard.from, heard.signal)
      case 'gone':
        return media?.gone(heard.id)
      case 'dismissed':
        // A viewer is simply out, while the anchor's own stay first fetches the closing figures.
        return isAnchor ? void closed() : end({ by: 'dismissed' })
      case 'kickedOut':
        toast('您被踢出直播间')
        return end({ by: 'kickedOut' })
      case 'elsewhere':
        toast('您已在其他设备进入该直播间')
        return end({ by: 'elsewhere' })
      default:
        seats.hear(heard)
    }
  }

  // Used on entry and after a break. An extension that can't be read leaves the direction at
  // portrait.
  function takeRecord(info: ImRoomInfo): RoomExtend | undefined {
    state.info = info
    giving.countLikes(info.giveNum)
    const extension = order.readExtension(info.extend)
    state.direction = extension?.direction ?? DIRECTION.portrait
    return extension
  }

  /** The room's record, or nothing when there is no way in; the user knows why. */
  async function readRecord(): Promise<boolean> {
    try {
      const { data: info } = await api.getRoomInfo(id)
      if (!isOpen())
        return false
      const extension = takeRecord(info)
      state.isAnchorMuted = !!extension?.isBanMute
      // Its own page asks for the password; who hasn't typed it reads nothing of the room.
      if (info.viewAuthority === VIEWERS.password && !extension)
        end({ by: 'password' })
      // False also when the password check just above has ended the stay, so `enter` goes no
      // further.
      return isOpen()
    }
    catch (error) {
      if (!isOpen())
        return false
      await refuse(error)
      return false
    }
  }

  async function refuse(error: unknown): Promise<void> {
    // Turns a refusal into the reason the user reads. An anchor already on air goes through
    // `closed`; during entry he is treated like a viewer.
    const isOver = refusedWith(error, ROOM_OVER)
    // The server has heard nothing of this anchor for too long.
    if (isOver && isAnchor && state.phase === 'in')
      return closed()
    if (isOver) {
      // The anchor's name is an extra: if it can't be read, `anchor` is undefined and the end is
      // still told.
      const user = await getUserInfo(id).then(({ data }) => data, () => undefined)
      end({ by: 'over', anchor: user && { name: user.name, avatar: getAvatar(id) } })
    }
    else {
      end({ by: refusedWith(error, SHUT_OUT) ? 'shielding' : 'failure' })
    }
  }

  // Serves for entering, for coming back and for renewing the media ticket.
  const knock = () => engine.enterRoom(id, isHidden)

  /** Tried again until the user is in, has left, or reads why not. */
  async function enterEngine(): Promise<RoomEntrance | undefined> {
    // Only the two refusals below are final. Any other error, such as a lost connection, leads to
    // another try after 2000 ms, without limit, until the stay ends.
    while (isOpen()) {
      try {
        return (await knock()).data
      }
      catch (error) {
        if (refusedWith(error, SHUT_OUT) || refusedWith(error, ROOM_OVER)) {
          if (isOpen())
            await refuse(error)
          return undefined
        }
        await new Promise(resolve => setTimeout(resolve, AGAIN_MS))
      }
    }
  }

  /** What the room has become during a break. A broadcast that has begun since is another one. */
  async function readAgain(): Promise<void> {
    // A different `roomCode` marks another broadcast, so the stay ends instead of sliding into it.
    const { data: info } = await api.getRoomInfo(id, true)
    if (isOpen() && info.roomCode !== state.info?.roomCode)
      end({ by: 'dismissed' })
    else if (isOpen())
      takeRecord(info)
  }

  // Enters the engine again and replaces seats and figures by its answer. Media and watchers are
  // kept, so `follow` isn't run twice.
  async function comeBack(): Promise<void> {
    const entrance = await seats.whenCalm(enterEngine)
    if (!entrance || !isOpen())
      return
    seats.take(entrance)
    giving.showFigures(entrance)
    // His own room's record is what its anchor has made it.
    if (!isAnchor)
      await readAgain().catch(error => console.debug('record', error))
  }

  async function openMedia({ ticket, film }: RoomEntrance): Promise<void> {
    // A film takes the place of a live connection and needs neither ticket nor signals.
    if (film) {
      media = openFilm(film, id)
      return
    }
    // Loaded on demand, so only the engine this site is configured for is fetched.
    const open = siteinfo.livekit_host ? (await import('./engine/mediaServer')).openMediaServer : (await import('./engine/mesh')).openMesh
    // The user may have left during the import. Media opened now would never be closed, because
    // `end` has already run.
    if (!isOpen())
      return
    media = open({
      roomId: id,
      me: me.id,
      own: devices.media,
      hasPicture: state.info?.type === ROOM.video,
      ticket,
      renewTicket: async () => (await knock()).data.ticket,
      signal: (to, signal) => say({ say: 'signal', roomId: id, to, signal }),
    })
  }

  // Needs `media` to be set and must run inside the scope, or its watchers would outlive the stay.
  function follow(): void {
    const isVoice = state.info?.type === ROOM.voice
    const heard = media!.heard
    // The anchor comes first, then those on seats: room 7 with users 12 and 15 gives [7, 12, 15].
    watch(() => state.seats, taken => media!.seat([id, ...taken.map(({ userId }) => userId)]), { immediate: true })

    // What of the anchor is seen
    watchEffect(() => {
      const { media: own } = devices
      const anchor = heard.get(id)
      const shown = isAnchor ? own : anchor?.devices
      state.isScreen = !!shown?.isSharing
      // Only the anchor's own front camera is mirrored; a shared screen would become unreadable.
      state.isMirrored = isAnchor && own.facing === 'user' && !own.isSharing
      // A voice room has no picture. A viewer gets the anchor's only while camera or screen is on.
      state.picture = isVoice ? undefined : isAnchor ? own.picture : shown?.isCameraOn || shown?.isSharing ? anchor?.picture : undefined
    })
    const isThere = computed(() => {
      const anchor = heard.get(id)
      // While the anchor's devices are still unknown, a connection alone counts as being there.
      return isAnchor || (anchor?.link === 'connected' && (isVoice || !anchor.devices || anchor.devices.isCameraOn || anchor.devices.isSharing))
    })
    // Before the first appearance the anchor has 6000 ms; after it, absence is checked on the next
    // timer. Either way `isThere` is read again then, so a gap that has closed meanwhile shows
    // nothing.
    watch(isThere, (there) => {
      if (there)
        state.isAnchorAway = false
      else
        visit.after(hasBeenThere ? 0 : PATIENCE_MS, () => state.isAnchorAway = !isThere.value)
      hasBeenThere ||= there
    }, { immediate: true })
    if (isAnchor) {
      watch(() => devices.media.isSharing, isSharing => order.note({ streamType: isSharing ? STREAM.screen : STREAM.camera }))
      watch(() => devices.media.isMicrophoneOn, isOn => order.note({ isBanMute: !isOn }))
    }

    // Sound goes on whatever page is open.
    const user = useUser()
    const inCall = () => user.onLine && !isAnchor && state.ownSeat !== 2
    // The user's own sound is left out, or he would hear himself. During a call the list is empty,
    // which silences the room.
    playTracks(() => inCall() ? [] : [...heard].flatMap(([userId, { sound }]) => sound && userId !== me.id ? [sound] : []))
    // The own entry comes last and so replaces an earlier one with the same id. With the
    // microphone muted or banned it is undefined, so he doesn't count as speaking.
    state.loud = useSpeaking(() => new Map([
      ...[...heard].map(([userId, { sound }]) => [userId, sound] as const),
      [me.id, state.ownMicrophone === 'open' ? devices.media.sound : undefined] as const,
    ]))
  }
  async function enter(): Promise<void> {
    loadGifts()
    if (!await readRecord())
      return
    // Not waited for: a failed answer leaves the default and doesn't hold up the entry.
    api.getImUserInfo(id, me.id).then(({ data }) => state.isSuper = data.isSuperUser, () => {})
    if (!isAnchor)
      api.userIsFollowAnchor(id).then(({ data }) => state.isFollowing = data, () => {})
    const entrance = await enterEngine()
    if (!entrance || !isOpen())
      return
    await openMedia(entrance)
    if (!isOpen())
      return
    // Set only once media is open, since `comeBack` acts in this phase alone.
    state.phase = 'in'
    seats.take(entrance)
    giving.showFigures(entrance)
    scope.run(follow)
  }

  scope.run(() => watchEffect(() => state.canSendDanmaku = talk.mayCryOut()))
  // Errors nobody has dealt with end the stay as a failure; if it is already over, `end` ignores
  // them.
  enter().catch((error) => {
    console.error('room', error)
    end({ by: 'failure' })
  })

  return {
    id,
    isAnchor,
    state: state as RoomState,
    devices,
    on(name, listener) {
      moments.on(name, listener as never)
      const stop = () => moments.off(name, listener as never)
      // Inside a component the listener goes when the component does. Elsewhere the caller must
      // use the returned function.
      if (getCurrentInstance())
        onScopeDispose(stop)
      return stop
    },
    hear: packet => isOpen() && giving.hear(packet),
    hush,
    end,
    clearScreen: talk.clearScreen,
    say: talk.say,
    ...seats.work,
    ...giving.work,
    ...order.work,
    leave: () => end({ by: 'user' }),
  }
}
