import type { MeetingParticipant, MeetingRoom } from './meetingRoom'
import type { MeetingRoomInfo } from '@/wire/livekit'
import type { MeetingEvent } from '@/wire/meetingMessages'
import type { CallMemberMap } from '@/wire/webrtc'
import { shallowReactive } from 'vue'
import { isRefusal } from '@/api/client'
import * as api from '@/api/livekit'
import { createQueue } from '@/common/flow/createQueue'
import { tryParseJson } from '@/common/json'
import { name as nameReader, tryParseWithSchema } from '@/common/schema'
import { formatDate } from '@/common/time/time'
import { siteinfo } from '@/config/siteinfo'
import { parseMemberNamesById } from '@/features/calls/callRecords'
import { formatCallDuration } from '@/features/calls/formatCallDuration'
import { OwnDevices } from '@/features/media/ownMedia'
import { confirm, toast } from '@/frame/overlays'
import { waitForRetryDelayOrNetwork } from '@/frame/waitForRetryDelayOrNetwork'
import { createAudioPlayer } from '@/platform/player'
import { createLivekitMessage, saveUnattendedMeeting } from './meetingRecords'
import { JOINED_ELSEWHERE_TEXT } from './meetingRoom'

/** Somebody shown on the meeting page. `person` is missing while somebody is invited but hasn't joined. */
export interface MeetingAttendee {
  readonly id: number
  readonly name: string
  person?: MeetingParticipant
}

export interface MeetingChatMessage {
  id: number
  uid: number
  name: string
  text: string
}

export interface MeetingState {
  step: 'entering' | 'in' | 'over'
  info?: MeetingRoomInfo
  seconds: number
  /** The connection to the meeting is interrupted, and the app is trying to restore it. */
  isLost?: boolean
  /** A chat message has arrived while the meeting's chat was closed. */
  hasUnread: boolean
  isChatOpen: boolean
}

export interface DeviceChoice {
  microphone: boolean
  camera: boolean
}

const VIDEO_SIZE = { width: 640, height: 480 }
const SOUNDS = { joined: '/static/music/livekit/meeting_other_joined.wav', left: '/static/music/livekit/meeting_other_left.wav' }
const REMOVED_TEXT = '您已被移出会议'
const REJOIN_TIMEOUT_MS = 45_000
const RETRY_DELAY_MS = 1500
export const MAX_MESSAGE_LENGTH = 5000

/**
 * Cleans an attendee's name before it's displayed: attendees choose it freely, and the meeting's server doesn't check
 * it.
 */
const cleanName = (chosenName: string) => tryParseWithSchema(nameReader, chosenName) ?? ''

/**
 * The user's participation in one meeting, from joining to leaving. However it ends, camera and microphone are closed,
 * and the meeting is saved in the user's list, even if joining has failed.
 */
export class Meeting {
  readonly state = shallowReactive<MeetingState>({ step: 'entering', seconds: 0, hasUnread: false, isChatOpen: false })
  readonly attendees = shallowReactive(new Map<number, MeetingAttendee>())
  readonly lines = shallowReactive<MeetingChatMessage[]>([])
  /** Meetings start with the phone's back camera, calls with the front one. */
  readonly devices = new OwnDevices(VIDEO_SIZE, 'environment')

  /** The names of all people who attended at any time, by user id. They are saved in the meeting's record. */
  private readonly allAttendees: CallMemberMap
  private readonly player = createAudioPlayer({ playing() {}, ended() {}, failed() {} })
  private room?: MeetingRoom
  private clock?: ReturnType<typeof setInterval>
  private enterTime = ''
  private lastLine = 0
  private readonly enqueue = createQueue()
  /** Close the host's questions that the user hasn't answered yet, by their titles */
  private readonly closeQuestions = new Map<string, () => void>()

  constructor(private readonly me: { id: number, name: string }) {
    this.allAttendees = { [me.id]: me.name }
  }

  private get isOver(): boolean {
    return this.state.step === 'over'
  }

  get isHost(): boolean {
    return this.state.info?.uid === this.me.id
  }

  /**
   * Whether the host keeps the user muted. After "mute all", attendees can't unmute themselves while the host is
   * present.
   */
  get isMuted(): boolean {
    const { info } = this.state
    return !!info?.muted && !this.isHost && !!this.attendees.get(info.uid)?.person
  }

  get number(): string {
    return this.state.info?.tag ?? ''
  }

  /**
   * Joins the meeting with this number and calls the invited people. Rejects if joining fails.
   */
  async join(number: string, devices: DeviceChoice, invited: CallMemberMap = {}): Promise<void> {
    const { data: info } = await api.getRoomInfo(number)
    this.state.info = info
    this.invite(invited)
    await this.openDevices(devices)
    if (this.isOver)
      return
    await this.connect(number)
    if (this.isOver)
      return
    this.state.step = 'in'
    this.enterTime = formatDate(undefined, 'yyyy-mm-dd hh:MM:ss')
    const start = performance.now()
    this.clock = setInterval(() => this.state.seconds = Math.round((performance.now() - start) / 1000), 1000)
    this.saveRecord()
    if (Object.keys(invited).length)
      await api.callMeet({ roomTag: number, member: invited }).catch(() => this.removeAbsent())
  }

  private async connect(number: string, isRetry = false): Promise<void> {
    const { data: token } = await api.getRoomToken(number, isRetry)
    const joinRoom = siteinfo.livekit_host ? (await import('./mediaServerRoom')).joinMeetingOnMediaServer : (await import('./meshRoom')).joinMeetingPeerToPeer
    const room = await joinRoom({ token, me: this.me.id, own: this.devices.media }, {
      joined: person => this.joined(person),
      left: id => this.left(id),
      event: event => this.receive(event),
      metadata: text => this.applyMetadata(text),
      reconnecting: isReconnecting => this.state.isLost = isReconnecting,
      lost: () => this.rejoin(),
      joinedElsewhere: () => this.leave(JOINED_ELSEWHERE_TEXT),
      removed: () => this.leave(REMOVED_TEXT),
    })
    // The user may have left the meeting while the app was still connecting.
    if (this.isOver)
      return room.leave()
    this.room = room
  }

  /**
   * Tries to rejoin after the connection was lost, for example because the phone changed its network. Leaves the
   * meeting if the server refuses or the attempts take too long.
   */
  private async rejoin(): Promise<void> {
    const { state } = this
    state.isLost = true
    this.attendees.forEach(({ id, person }) => person && this.attendees.delete(id))
    for (const deadline = performance.now() + REJOIN_TIMEOUT_MS; state.step === 'in' && state.isLost;) {
      try {
        await this.connect(this.number, true)
        state.isLost = false
      }
      catch (error) {
        if (isRefusal(error) || performance.now() > deadline)
          return this.leave('会议连接已断开')
        await waitForRetryDelayOrNetwork(RETRY_DELAY_MS)
      }
    }
  }

  leave(message = ''): void {
    const { state } = this
    if (state.step === 'over')
      return
    const wasIn = state.step === 'in'
    state.step = 'over'
    clearInterval(this.clock)
    this.room?.leave()
    this.devices.close()
    this.closeQuestions.forEach(close => close())
    if (message)
      toast(message)
    if (wasIn)
      this.saveRecord()
    else if (state.info)
      saveUnattendedMeeting(state.info).catch(error => console.error('meeting record', error))
  }

  async finishForAll(): Promise<void> {
    await api.finishMeet(this.number)
    this.leave()
  }

  async addPeople(people: CallMemberMap): Promise<void> {
    await api.callMeetAgain({ roomTag: this.number, member: people })
    this.invite(people)
  }

  /**
   * Removes a person from the meeting. Somebody who was invited but hasn't joined only disappears from this user's
   * page.
   */
  async remove({ id, person }: MeetingAttendee): Promise<void> {
    if (person)
      await api.kickOutMeet(this.number, id)
    else
      this.attendees.delete(id)
  }

  async muteAll(isMuted: boolean): Promise<void> {
    await (isMuted ? api.setMicOff : api.setMicOn)(this.number)
    this.state.info = { ...this.state.info!, muted: isMuted }
  }

  async sendMessage(text: string): Promise<void> {
    await api.sendMessage(this.number, text)
    this.addMessage(this.me.id, this.me.name, text)
  }

  private async openDevices(devices: DeviceChoice): Promise<void> {
    const microphone = devices.microphone && (this.isHost || !this.state.info?.muted)
    try {
      await this.devices.open({ ...devices, microphone })
    }
    catch (error) {
      console.debug('devices', error)
      if (this.isOver)
        return
      // The camera may be missing or in use: tries again with the microphone alone. If that fails, too, the user can
      // still listen.
      await this.devices.open({ microphone, camera: false }).catch(() => toast('设备占用或者没有设备'))
    }
  }

  /** Saves the meeting's record on joining and again on leaving, so that a crash in between doesn't lose it. */
  private saveRecord(): void {
    const { uid, name, tag, title, description, dueTime } = this.state.info!
    const record = { roomTag: tag, uid, name, title, description, dueTime, member: { ...this.allAttendees }, callTime: formatCallDuration(this.state.seconds), enterTime: this.enterTime }
    this.enqueue(() => createLivekitMessage(record)).catch(error => console.error('meeting record', error))
  }

  /**
   * Removes everybody who hasn't joined from the page after inviting them has failed, so that they can be invited
   * again. The failed request has already shown the error.
   */
  private removeAbsent(): void {
    this.attendees.forEach(({ id, person }) => person || this.attendees.delete(id))
  }

  private invite(people: CallMemberMap): void {
    for (const [key, name] of Object.entries(people)) {
      const id = Number(key)
      if (id !== this.me.id && !this.attendees.has(id))
        this.attendees.set(id, { id, name: cleanName(name) })
    }
  }

  private joined(person: MeetingParticipant): void {
    const { id } = person
    const name = cleanName(person.name)
    this.attendees.set(id, { id, name, person })
    this.allAttendees[id] = name
    if (this.state.step === 'in' && !this.state.isLost)
      this.player.play(SOUNDS.joined)
  }

  private left(id: number): void {
    if (this.attendees.delete(id))
      this.player.play(SOUNDS.left)
  }

  /**
   * Applies the meeting's metadata, which says whether the host has muted everybody. "Mute all" turns the user's
   * microphone off; lifting it doesn't turn the microphone on again.
   */
  private applyMetadata(metadata: string): void {
    const muted = tryParseJson<{ muted?: boolean }>(metadata)?.muted === true
    this.state.info = { ...this.state.info!, muted }
    if (muted && !this.isHost)
      this.devices.setMicrophone(false)
  }

  private addMessage(uid: number, name: string, text: string): void {
    this.lines.push({ id: ++this.lastLine, uid, name, text: text.slice(0, MAX_MESSAGE_LENGTH) })
  }

  private async receive({ fromUid, action, content = '' }: MeetingEvent): Promise<void> {
    if (fromUid === this.me.id)
      return
    switch (action) {
      case 'MESSAGE':
        this.addMessage(fromUid, this.attendees.get(fromUid)?.name ?? this.allAttendees[fromUid] ?? '', String(content))
        this.state.hasUnread ||= !this.state.isChatOpen
        return
      case 'REJECT':
        // Somebody who is present stays in the list: they may have joined on one device and declined on another.
        return void (this.attendees.get(fromUid)?.person || this.attendees.delete(fromUid))
      case 'INVITE':
        return this.invite(parseMemberNamesById(content))
      case 'REMOVE':
        return this.leave(REMOVED_TEXT)
      case 'FINISH':
        return this.leave('会议已结束')
      case 'AUDIO_OFF':
        return this.devices.setMicrophone(false)
      case 'CAMERA_OFF':
        return this.devices.setCamera(false)
      case 'AUDIO_ON':
      case 'CAMERA_ON':
        return this.confirmOpeningDevice(action === 'AUDIO_ON')
    }
  }

  /** Asks the user before turning on the microphone or camera at the host's request. */
  private async confirmOpeningDevice(isSound: boolean): Promise<void> {
    const title = isSound ? '解除静音' : '开启视频'
    // The host may have asked the same before.
    this.closeQuestions.get(title)?.()
    const until = new Promise<void>(resolve => this.closeQuestions.set(title, resolve))
    const agreed = await confirm(`主持人想要您${title}`, { title, until })
    if (!agreed || this.state.step !== 'in')
      return
    await (isSound ? this.devices.setMicrophone(true) : this.devices.setCamera(true)).catch(() => toast('设备占用或者没有设备'))
  }
}
