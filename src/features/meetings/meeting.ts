import type { Room, RoomPerson } from './room'
import type { MeetingRoomInfo } from '@/wire/livekit'
import type { RoomNews } from '@/wire/meetingRoom'
import type { CallMemberMap } from '@/wire/webrtc'
import { shallowReactive } from 'vue'
import { isRefusal } from '@/api/client'
import * as api from '@/api/livekit'
import { turns } from '@/common/flow/turns'
import { readJson } from '@/common/json'
import { name as nameReader, read } from '@/common/read'
import { formatTime } from '@/common/time/time'
import { siteinfo } from '@/config/siteinfo'
import { clockText } from '@/features/calls/clock'
import { readNames } from '@/features/calls/records'
import { OwnDevices } from '@/features/media/ownMedia'
import { nextChance } from '@/frame/nextChance'
import { confirm, toast } from '@/frame/overlays'
import { createPlayer } from '@/platform/player'
import { createLivekitMessage } from './records'
import { JOINED_ELSEWHERE } from './room'

/** A tile: somebody who is in the room, or who has been asked to come */
export interface Attendee {
  readonly id: number
  readonly name: string
  person?: RoomPerson
}

export interface ChatLine {
  id: number
  uid: number
  name: string
  text: string
}

export interface MeetingState {
  step: 'entering' | 'in' | 'over'
  info?: MeetingRoomInfo
  seconds: number
  /** The line has gone; the user is on the way back. */
  isLost?: boolean
  /** Somebody wrote while the chat was closed. */
  hasUnread: boolean
  isChatOpen: boolean
}

export interface Wish {
  microphone: boolean
  camera: boolean
}

const PICTURE = { width: 640, height: 480 }
const SOUNDS = { joined: '/static/music/livekit/meeting_other_joined.wav', left: '/static/music/livekit/meeting_other_left.wav' }
const COMES_BACK_MS = 45_000
const AGAIN_MS = 1500
export const LONGEST_LINE = 5000

/** Other attendees chose these names, and the room passes them on as they are. */
const cleanName = (given: string) => read(nameReader, given) ?? ''

/** One stay in a meeting, from the door to the record of it. However it ends, the devices go off and it is written down once. */
export class Meeting {
  readonly state = shallowReactive<MeetingState>({ step: 'entering', seconds: 0, hasUnread: false, isChatOpen: false })
  readonly attendees = shallowReactive(new Map<number, Attendee>())
  readonly lines = shallowReactive<ChatLine[]>([])
  /** A meeting is shown what lies before its attendees, a call who calls. */
  readonly devices = new OwnDevices(PICTURE, 'environment')

  /** Everybody who was there, for the record */
  private readonly seen: CallMemberMap
  private readonly player = createPlayer({ playing() {}, ended() {}, failed() {} })
  private room?: Room
  private clock?: ReturnType<typeof setInterval>
  private enterTime = ''
  private lastLine = 0
  private readonly inTurn = turns()

  constructor(private readonly me: { id: number, name: string }) {
    this.seen = { [me.id]: me.name }
  }

  private get isOver(): boolean {
    return this.state.step === 'over'
  }

  get isHost(): boolean {
    return this.state.info?.uid === this.me.id
  }

  /** As long as the host is there, who was closed by him may speak only when he lets him. */
  get isMuted(): boolean {
    const { info } = this.state
    return !!info?.muted && !this.isHost && !!this.attendees.get(info.uid)?.person
  }

  get number(): string {
    return this.state.info?.tag ?? ''
  }

  /** Goes in. Rejects when the server doesn't let the user in; nothing is kept of that. */
  async enter(number: string, wish: Wish, invited: CallMemberMap = {}): Promise<void> {
    const { data: info } = await api.getRoomInfo(number)
    this.state.info = info
    this.invite(invited)
    await this.openDevices(wish)
    if (this.isOver)
      return
    await this.open(number)
    if (this.isOver)
      return
    this.state.step = 'in'
    this.enterTime = formatTime(undefined, 'yyyy-mm-dd hh:MM:ss')
    const start = performance.now()
    this.clock = setInterval(() => this.state.seconds = Math.round((performance.now() - start) / 1000), 1000)
    this.keep()
    if (Object.keys(invited).length)
      await api.callMeet({ roomTag: number, member: invited }).catch(() => this.forgetAbsent())
  }

  private async open(number: string, isRetry = false): Promise<void> {
    const { data: token } = await api.getRoomToken(number, isRetry)
    const open = siteinfo.livekit_host ? (await import('./liveRoom')).enterLive : (await import('./meshRoom')).enterMesh
    const room = await open({ token, me: this.me.id, own: this.devices.media }, {
      joined: person => this.joined(person),
      left: id => this.left(id),
      news: news => this.hear(news),
      metadata: text => this.follow(text),
      reconnecting: isReconnecting => this.state.isLost = isReconnecting,
      lost: () => this.comeBack(),
      taken: () => this.leave(JOINED_ELSEWHERE),
    })
    // The user may have turned back at the door.
    if (this.isOver)
      return room.leave()
    this.room = room
  }

  /** A phone that changes its network loses the line, not the meeting. */
  private async comeBack(): Promise<void> {
    const { state } = this
    state.isLost = true
    this.attendees.forEach(({ id, person }) => person && this.attendees.delete(id))
    for (const until = performance.now() + COMES_BACK_MS; state.step === 'in' && state.isLost;) {
      try {
        await this.open(this.number, true)
        state.isLost = false
      }
      catch (error) {
        if (isRefusal(error) || performance.now() > until)
          return this.leave('会议连接已断开')
        await nextChance(AGAIN_MS)
      }
    }
  }

  leave(say = ''): void {
    const { state } = this
    if (state.step === 'over')
      return
    const wasIn = state.step === 'in'
    state.step = 'over'
    clearInterval(this.clock)
    this.room?.leave()
    this.devices.close()
    if (say)
      toast(say)
    if (wasIn)
      this.keep()
  }

  /** Ends it for all. */
  async finish(): Promise<void> {
    await api.finishMeet(this.number)
    this.leave()
  }

  async addPeople(people: CallMemberMap): Promise<void> {
    await api.callMeetAgain({ roomTag: this.number, member: people })
    this.invite(people)
  }

  /** Somebody who was invited and hasn't come yet is only taken off the list. */
  async remove({ id, person }: Attendee): Promise<void> {
    if (person)
      await api.kickOutMeet(this.number, id)
    else
      this.attendees.delete(id)
  }

  async muteAll(isMuted: boolean): Promise<void> {
    await (isMuted ? api.setMicOff : api.setMicOn)(this.number)
    this.state.info = { ...this.state.info!, muted: isMuted }
  }

  async say(text: string): Promise<void> {
    await api.sendMessage(this.number, text)
    this.write(this.me.id, this.me.name, text)
  }

  private async openDevices(wish: Wish): Promise<void> {
    const microphone = wish.microphone && (this.isHost || !this.state.info?.muted)
    try {
      await this.devices.open({ ...wish, microphone })
    }
    catch (error) {
      console.debug('devices', error)
      if (this.isOver)
        return
      // Without a picture one can still talk, and without both still listen.
      await this.devices.open({ microphone, camera: false }).catch(() => toast('设备占用或者没有设备'))
    }
  }

  /** At the door and at the end: who loses the app in between finds the meeting again. */
  private keep(): void {
    const { uid, name, tag, title, description, dueTime } = this.state.info!
    const facts = { roomTag: tag, uid, name, title, description, dueTime, member: { ...this.seen }, callTime: clockText(this.state.seconds), enterTime: this.enterTime }
    this.inTurn(() => createLivekitMessage(facts)).catch(error => console.error('meeting record', error))
  }

  /** Nobody has rung for them: they can be asked again. Why, the user has read. */
  private forgetAbsent(): void {
    this.attendees.forEach(({ id, person }) => person || this.attendees.delete(id))
  }

  private invite(people: CallMemberMap): void {
    for (const [key, name] of Object.entries(people)) {
      const id = Number(key)
      if (id !== this.me.id && !this.attendees.has(id))
        this.attendees.set(id, { id, name: cleanName(name) })
    }
  }

  private joined(person: RoomPerson): void {
    const { id } = person
    const name = cleanName(person.name)
    this.attendees.set(id, { id, name, person })
    this.seen[id] = name
    if (this.state.step === 'in' && !this.state.isLost)
      this.player.play(SOUNDS.joined)
  }

  private left(id: number): void {
    if (this.attendees.delete(id))
      this.player.play(SOUNDS.left)
  }

  /** Closing the microphones closes them; letting them open leaves each as it is. */
  private follow(metadata: string): void {
    const muted = readJson<{ muted?: boolean }>(metadata)?.muted === true
    this.state.info = { ...this.state.info!, muted }
    if (muted && !this.isHost)
      this.devices.setMicrophone(false)
  }

  private write(uid: number, name: string, text: string): void {
    this.lines.push({ id: ++this.lastLine, uid, name, text: text.slice(0, LONGEST_LINE) })
  }

  private async hear({ fromUid, action, content = '' }: RoomNews): Promise<void> {
    if (fromUid === this.me.id)
      return
    switch (action) {
      case 'MESSAGE':
        this.write(fromUid, this.attendees.get(fromUid)?.name ?? this.seen[fromUid] ?? '', String(content))
        this.state.hasUnread ||= !this.state.isChatOpen
        return
      case 'REJECT':
        // Another device of somebody who is here refuses nothing for him.
        return void (this.attendees.get(fromUid)?.person || this.attendees.delete(fromUid))
      case 'INVITE':
        return this.invite(readNames(content))
      case 'REMOVE':
        return this.leave('您已被移出会议')
      case 'FINISH':
        return this.leave('会议已结束')
      case 'AUDIO_OFF':
        return this.devices.setMicrophone(false)
      case 'CAMERA_OFF':
        return this.devices.setCamera(false)
      case 'AUDIO_ON':
      case 'CAMERA_ON':
        return this.grant(action === 'AUDIO_ON')
    }
  }

  /** Only the user opens the user's devices. */
  private async grant(isSound: boolean): Promise<void> {
    const agreed = await confirm(isSound ? '主持人想要您解除静音' : '主持人想要您开启视频', { title: isSound ? '解除静音' : '开启视频' })
    if (!agreed || this.state.step !== 'in')
      return
    await (isSound ? this.devices.setMicrophone(true) : this.devices.setCamera(true)).catch(() => toast('设备占用或者没有设备'))
  }
}
