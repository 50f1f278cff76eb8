import type { CallSlot } from '@/features/media/callSlot'
import type { CameraResolution, OwnMedia } from '@/features/media/ownMedia'
import type { CameraFacing } from '@/platform/mediaCapture'
import { effectScope, shallowReactive, watch, watchEffect } from 'vue'
import { acquireCallSlot, ensureNotInCall } from '@/features/media/callSlot'
import { OwnDevices } from '@/features/media/ownMedia'
import { toast } from '@/frame/overlays'
import { applyBeautyFilter } from '@/platform/beautyFilter'
import { canCaptureScreen } from '@/platform/mediaCapture'

/** Levels of the beauty filter, from 0 to 9: one for each style of smoothing the skin, and one for whitening it */
export interface BeautyLevels {
  smooth: readonly [smooth: number, natural: number, third: number]
  white: number
}

/** Resolution of the user's camera picture; 0: 360p, 1: 540p, 2: 720p */
export type VideoQuality = 0 | 1 | 2

/**
 * Camera, microphone and screen sharing of a user in a live room, or of an anchor who prepares one. A failed operation
 * rejects and changes nothing.
 */
export interface RoomDevices {
  readonly media: Readonly<OwnMedia>
  readonly beauty: Readonly<BeautyLevels>
  readonly quality: VideoQuality
  /** Whether the device can share its screen and hasn't used up the number of times allowed in one live session */
  readonly canShare: boolean
  setCamera: (on: boolean) => Promise<void>
  switchCamera: () => Promise<void>
  setQuality: (quality: VideoQuality) => Promise<void>
  setBeauty: (beauty: Partial<BeautyLevels>) => void
  /** Starts or stops sharing the screen. Also resolves if the user cancels the system's screen picker. */
  shareScreen: (isShared: boolean) => Promise<void>
}

const HEIGHTS = [360, 540, 720] as const
const MAX_LEVEL = 9
/** Grain size of each smoothing style in the beauty filter */
const GRAIN_SIZES = [5, 3, 4] as const
const MAX_SHARES = 4

/**
 * The devices with which a user is seen and heard in a live room. The call slot belongs to them: the microphone opens
 * only while they hold it, so that nothing said in a call is heard in the room.
 */
export class LiveDevices implements RoomDevices {
  readonly media = shallowReactive<{ -readonly [Name in keyof OwnMedia]: OwnMedia[Name] }>({ isMicrophoneOn: false, isCameraOn: false, isSharing: false, isSilenced: false, facing: 'user' })
  private readonly state = shallowReactive({
    beauty: { smooth: [4, 0, 0], white: 4 } as BeautyLevels,
    quality: 0 as VideoQuality,
    shares: 0,
    direction: 1 as 0 | 1,
    /** The system has interrupted the camera, for example because the app is in the background. */
    isCameraInterrupted: false,
    callSlot: undefined as CallSlot | undefined,
  })

  private readonly own: OwnDevices
  private readonly scope = effectScope(true)
  private beautified?: ReturnType<typeof applyBeautyFilter>

  constructor(facing: CameraFacing = 'user', quality: VideoQuality = 0) {
    this.state.quality = quality
    this.own = new OwnDevices(this.size(quality), facing, 'live')
    this.scope.run(() => {
      const { own: { media: own }, media } = this
      watchEffect(() => {
        const { sound, isMicrophoneOn, isCameraOn, isSharing, isSilenced, facing } = own
        Object.assign(media, { sound, isMicrophoneOn, isCameraOn: isCameraOn && !this.state.isCameraInterrupted, isSharing, isSilenced, facing })
      }, { flush: 'sync' })
      watch(() => [own.picture, own.isSharing] as const, ([picture, isSharing]) => this.updatePicture(picture, isSharing))
    })
  }

  get beauty(): BeautyLevels {
    return this.state.beauty
  }

  get quality(): VideoQuality {
    return this.state.quality
  }

  get canShare(): boolean {
    return this.state.shares < MAX_SHARES && canCaptureScreen()
  }

  get holdsCallSlot(): boolean {
    return !!this.state.callSlot
  }

  /**
   * Reserves the call slot, so that callers get a busy signal until the microphone is closed. Returns false during a
   * call or meeting, after showing a message.
   */
  acquireCallSlot(): boolean {
    if (!this.state.callSlot && this.scope.active && ensureNotInCall())
      this.state.callSlot = acquireCallSlot()
    return this.holdsCallSlot
  }

  async setMicrophone(on: boolean): Promise<void> {
    if (!on || this.acquireCallSlot())
      await this.own.setMicrophone(on)
  }

  setCamera(on: boolean): Promise<void> {
    return this.own.setCamera(on)
  }

  /**
   * Mutes the microphone because the anchor or a manager has muted this user, or ends that. Then the user's own choice
   * applies again.
   */
  setSilenced(isSilenced: boolean): void {
    this.own.setSilenced(isSilenced)
  }

  /** Stops sending sound and releases the microphone and the call slot, for example when the user leaves the seat. */
  closeMicrophone(): void {
    this.own.closeMicrophone()
    this.releaseCallSlot()
  }

  async switchCamera(): Promise<void> {
    await this.own.switchCamera()
    await this.setQuality(0)
  }

  async setQuality(quality: VideoQuality): Promise<void> {
    await this.own.setSize(this.size(quality))
    this.state.quality = quality
  }

  async setDirection(direction: 0 | 1): Promise<void> {
    await this.own.setSize(this.size(this.state.quality, direction))
    this.state.direction = direction
  }

  setBeauty(beauty: Partial<BeautyLevels>): void {
    this.state.beauty = { ...this.state.beauty, ...beauty }
  }

  async shareScreen(isShared: boolean): Promise<void> {
    if (!isShared)
      return this.own.stopSharing()
    if (!canCaptureScreen())
      return toast('当前设备不支持共享桌面')
    // Cancelling the screen picker also rejects; it needs no message.
    await this.own.share().then(() => {
      this.state.shares++
      toast('您已开启屏幕共享，可返回桌面操作')
    }, error => console.debug('screen', error))
  }

  close(): void {
    this.own.close()
    this.scope.stop()
    this.releaseCallSlot()
    this.beautified?.stop()
    this.media.picture = undefined
  }

  private releaseCallSlot(): void {
    this.state.callSlot?.release()
    this.state.callSlot = undefined
  }

  private size(quality: VideoQuality = 0, direction: 0 | 1 = this.state.direction): CameraResolution {
    const short = HEIGHTS[quality]
    const long = short * 16 / 9
    return direction ? { width: short, height: long } : { width: long, height: short }
  }

  /** Displays and sends a new picture: the camera's with the beauty filter, a shared screen's as it is. */
  private updatePicture(picture: MediaStreamTrack | undefined, isSharing: boolean): void {
    const previousFilter = this.beautified
    this.state.isCameraInterrupted = !!picture?.muted
    if (picture)
      picture.onmute = picture.onunmute = () => this.state.isCameraInterrupted = picture.muted
    this.beautified = picture && !isSharing
      ? applyBeautyFilter(picture, () => {
          const { smooth, white } = this.state.beauty
          const style = smooth.indexOf(Math.max(...smooth))
          return { smooth: smooth[style] / MAX_LEVEL, grain: GRAIN_SIZES[style], white: white / MAX_LEVEL }
        })
      : undefined
    this.media.picture = this.beautified?.track ?? picture
    previousFilter?.stop()
  }
}
