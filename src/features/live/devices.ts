import type { OwnMedia, PictureSize } from '@/features/media/ownMedia'
import type { Facing } from '@/platform/capture'
import { effectScope, shallowReactive, watch, watchEffect } from 'vue'
import { OwnDevices } from '@/features/media/ownMedia'
import { toast } from '@/frame/overlays'
import { beautify } from '@/platform/beautify'
import { canCaptureScreen } from '@/platform/capture'

/** Smoothing styles by their index, and the whitening; levels go from 0 to 9. */
export interface Beauty {
  smooth: readonly [smooth: number, natural: number, third: number]
  white: number
}

/** 360p, 540p and 720p */
export type Quality = 0 | 1 | 2

/** The camera, microphone and screen of whoever is on air, or about to be. Each operation that fails changes nothing and rejects. */
export interface RoomDevices {
  readonly media: Readonly<OwnMedia>
  readonly beauty: Readonly<Beauty>
  readonly quality: Quality
  /** The screen may still be shared in this visit. */
  readonly canShare: boolean
  setCamera: (on: boolean) => Promise<void>
  turnCamera: () => Promise<void>
  setQuality: (quality: Quality) => Promise<void>
  setBeauty: (beauty: Partial<Beauty>) => void
  /** Resolves without a word when the user cancels the choice. */
  shareScreen: (isShared: boolean) => Promise<void>
}

const HEIGHTS = [360, 540, 720] as const
const HIGHEST = 9
/** What each style melts together */
const GRAINS = [5, 3, 4] as const
const MOST_SHARES = 4

export class LiveDevices implements RoomDevices {
  readonly media = shallowReactive<{ -readonly [Name in keyof OwnMedia]: OwnMedia[Name] }>({ isMicrophoneOn: false, isCameraOn: false, isSharing: false, isSilenced: false, facing: 'user' })
  private readonly state = shallowReactive({
    beauty: { smooth: [4, 0, 0], white: 4 } as Beauty,
    quality: 0 as Quality,
    shares: 0,
    direction: 1 as 0 | 1,
    /** The system has taken the camera for a while, as from an app in the back. */
    isDark: false,
  })

  private readonly own: OwnDevices
  private readonly scope = effectScope(true)
  private retouched?: ReturnType<typeof beautify>

  constructor(facing: Facing = 'user', quality: Quality = 0) {
    this.state.quality = quality
    this.own = new OwnDevices(this.size(quality), facing, 'live')
    this.scope.run(() => {
      const { own: { media: own }, media } = this
      watchEffect(() => {
        const { sound, isMicrophoneOn, isCameraOn, isSharing, isSilenced, facing } = own
        Object.assign(media, { sound, isMicrophoneOn, isCameraOn: isCameraOn && !this.state.isDark, isSharing, isSilenced, facing })
      }, { flush: 'sync' })
      watch(() => [own.picture, own.isSharing] as const, ([picture, isSharing]) => this.show(picture, isSharing))
    })
  }

  get beauty(): Beauty {
    return this.state.beauty
  }

  get quality(): Quality {
    return this.state.quality
  }

  get canShare(): boolean {
    return this.state.shares < MOST_SHARES && canCaptureScreen()
  }

  setMicrophone(on: boolean): Promise<void> {
    return this.own.setMicrophone(on)
  }

  setCamera(on: boolean): Promise<void> {
    return this.own.setCamera(on)
  }

  /** Somebody else has closed the microphone; what its owner chose holds again afterwards. */
  silence(isSilenced: boolean): void {
    this.own.silence(isSilenced)
  }

  /** Off the seat: nothing of the user is heard, and the device is free. */
  closeMicrophone(): void {
    this.own.closeMicrophone()
  }

  async turnCamera(): Promise<void> {
    await this.own.turnCamera()
    await this.setQuality(0)
  }

  async setQuality(quality: Quality): Promise<void> {
    await this.own.setSize(this.size(quality))
    this.state.quality = quality
  }

  async setDirection(direction: 0 | 1): Promise<void> {
    await this.own.setSize(this.size(this.state.quality, direction))
    this.state.direction = direction
  }

  setBeauty(beauty: Partial<Beauty>): void {
    this.state.beauty = { ...this.state.beauty, ...beauty }
  }

  async shareScreen(isShared: boolean): Promise<void> {
    if (!isShared)
      return this.own.stopSharing()
    if (!canCaptureScreen())
      return toast('当前设备不支持共享桌面')
    // Whoever cancels the choice knows it.
    await this.own.share().then(() => {
      this.state.shares++
      toast('您已开启屏幕共享，可返回桌面操作')
    }, error => console.debug('screen', error))
  }

  close(): void {
    this.own.close()
    this.scope.stop()
    this.retouched?.stop()
    this.media.picture = undefined
  }

  private size(quality: Quality = 0, direction: 0 | 1 = this.state.direction): PictureSize {
    const short = HEIGHTS[quality]
    const long = short * 16 / 9
    return direction ? { width: short, height: long } : { width: long, height: short }
  }

  /** A screen is shown as it is, a face at its best. */
  private show(picture: MediaStreamTrack | undefined, isSharing: boolean): void {
    const former = this.retouched
    this.state.isDark = !!picture?.muted
    if (picture)
      picture.onmute = picture.onunmute = () => this.state.isDark = picture.muted
    this.retouched = picture && !isSharing
      ? beautify(picture, () => {
          const { smooth, white } = this.state.beauty
          const style = smooth.indexOf(Math.max(...smooth))
          return { smooth: smooth[style] / HIGHEST, grain: GRAINS[style], white: white / HIGHEST }
        })
      : undefined
    this.media.picture = this.retouched?.track ?? picture
    former?.stop()
  }
}
