import type { CaptureWish, Facing } from '@/platform/capture'
import type { InBack } from '@/platform/inBack'
import { shallowReactive } from 'vue'
import { capture, captureScreen } from '@/platform/capture'
import { goOnInBack } from '@/platform/inBack'

export interface PictureSize {
  width: number
  height: number
}

/** What this device gives to the others. Whoever sends it follows `sound` and `picture`: they change while a call goes on. */
export interface OwnMedia {
  readonly sound?: MediaStreamTrack
  /** The camera's, or the screen's while that is shared */
  readonly picture?: MediaStreamTrack
  readonly isMicrophoneOn: boolean
  readonly isCameraOn: boolean
  readonly isSharing: boolean
  readonly facing: Facing
  /** Somebody else has closed the microphone: its switch keeps its place, but nothing is heard. */
  readonly isSilenced: boolean
}

/**
 * The microphone, camera and screen of one call or meeting. Each operation that fails leaves everything as it was
 * and rejects; one that is asked for while another runs does nothing, unless it closes something: that always holds.
 */
export class OwnDevices {
  readonly media = shallowReactive<{ -readonly [Name in keyof OwnMedia]: OwnMedia[Name] }>({
    sound: undefined,
    picture: undefined,
    isMicrophoneOn: false,
    isCameraOn: false,
    isSharing: false,
    isSilenced: false,
    facing: 'user',
  })

  private camera?: MediaStreamTrack
  private screen?: MediaStreamTrack
  private isBusy = false
  private isClosed = false
  /** Closed while it was about to open, or to turn */
  private isCameraUnwanted = false
  /** Count what was wished of each device: the last wish holds, however long the device takes. */
  private microphoneWish = 0
  private cameraWish = 0
  private endInBack?: () => void

  constructor(private size: PictureSize, facing: Facing = 'user', private readonly inBack: InBack = 'call') {
    this.media.facing = facing
  }

  async open({ microphone, camera }: { microphone: boolean, camera: boolean }): Promise<void> {
    if (!microphone && !camera)
      return
    const wishes = { audio: microphone && ++this.microphoneWish, video: camera && ++this.cameraWish }
    const tracks = await this.capture({ sound: microphone || undefined, picture: camera ? this.wish() : undefined })
    for (const track of tracks) {
      if (track.kind === 'video' && wishes.video === this.cameraWish)
        this.showCamera(track)
      else if (track.kind === 'audio' && wishes.audio === this.microphoneWish)
        this.takeSound(track, true)
      else
        track.stop()
    }
  }

  /** The device stays open, so that the first word isn't lost when it is switched on again. */
  async setMicrophone(on: boolean): Promise<void> {
    const { media } = this
    const wish = ++this.microphoneWish
    if (on && !media.sound) {
      const [sound] = await this.capture({ sound: true })
      if (wish !== this.microphoneWish)
        return sound.stop()
      this.takeSound(sound, true)
    }
    media.isMicrophoneOn = on
    this.applySound()
  }

  silence(isSilenced: boolean): void {
    this.media.isSilenced = isSilenced
    this.applySound()
  }

  /** Lets the device go, not only its sound. */
  closeMicrophone(): void {
    this.microphoneWish++
    this.takeSound(undefined, false)
    this.media.isSilenced = false
  }

  /** At the ear or aloud, on phones that know both */
  setAloud(aloud: boolean): Promise<void> {
    return this.once(async () => {
      const [sound] = await this.capture({ sound: aloud ? 'speaker' : 'earpiece' })
      if (!this.media.sound)
        return sound.stop()
      this.takeSound(sound, this.media.isMicrophoneOn)
    })
  }

  /** The light beside a camera that is off is off too. */
  async setCamera(on: boolean): Promise<void> {
    this.cameraWish++
    this.isCameraUnwanted = !on && this.isBusy
    if (this.isCameraUnwanted)
      return this.showCamera(undefined)
    return this.once(async () => {
      if (on === this.media.isCameraOn)
        return
      if (on)
        this.showCamera((await this.capture({ picture: this.wish() }))[0])
      else
        this.showCamera(undefined)
    })
  }

  /** To the other camera. Phones open one at a time: when the other can't be had, the first comes back. */
  turnCamera(): Promise<void> {
    return this.once(async () => {
      const { media } = this
      const former = media.facing
      // One that is closed stays so, and looks the other way when it is opened.
      if (!this.camera) {
        media.facing = former === 'user' ? 'environment' : 'user'
        return
      }
      this.camera?.stop()
      media.facing = former === 'user' ? 'environment' : 'user'
      try {
        this.showCamera((await this.capture({ picture: this.wish() }))[0])
      }
      catch (error) {
        media.facing = former
        this.showCamera(await this.capture({ picture: this.wish() }).then(([camera]) => camera, () => undefined))
        throw error
      }
    })
  }

  /** Takes pictures in another size from now on. */
  async setSize(size: PictureSize): Promise<void> {
    await this.camera?.applyConstraints({ width: { ideal: size.width }, height: { ideal: size.height } })
    this.size = size
  }

  share(): Promise<void> {
    return this.once(async () => {
      const [screen] = this.mine([await captureScreen()])
      // Small letters matter more than smooth movement.
      screen.contentHint = 'detail'
      // The system has a button of its own that ends it.
      screen.onended = () => this.stopSharing()
      this.screen = screen
      this.show()
    })
  }

  stopSharing(): void {
    this.screen?.stop()
    this.screen = undefined
    this.show()
  }

  close(): void {
    this.isClosed = true
    this.takeSound(undefined, false)
    this.camera?.stop()
    this.screen?.stop()
    this.camera = this.screen = undefined
    this.show()
  }

  private wish = () => ({ facing: this.media.facing, ...this.size })

  /** Once the call has ended nothing opens any more. */
  private async capture(wish: CaptureWish): Promise<MediaStreamTrack[]> {
    return this.mine(this.isClosed ? [] : await capture(wish))
  }

  /** A device that opens after the call has ended is let go at once. */
  private mine(tracks: MediaStreamTrack[]): MediaStreamTrack[] {
    if (!this.isClosed)
      return tracks
    tracks.forEach(track => track.stop())
    throw new DOMException('closed', 'AbortError')
  }

  private async once(work: () => Promise<void>): Promise<void> {
    if (this.isBusy)
      return
    this.isBusy = true
    try {
      await work()
    }
    finally {
      this.isBusy = false
      if (this.isCameraUnwanted)
        this.showCamera(undefined)
      this.isCameraUnwanted = false
    }
  }

  /** One microphone at a time, and from its first moment as silent as it has to be. Whoever talks may leave the app meanwhile. */
  private takeSound(sound: MediaStreamTrack | undefined, isOn: boolean): void {
    const { media } = this
    media.sound?.stop()
    if (sound) {
      sound.enabled = isOn && !media.isSilenced
      // One that was unplugged is shown as off, and another opens with the next tap.
      sound.onended = () => sound === media.sound && this.takeSound(undefined, false)
      this.endInBack ??= goOnInBack(this.inBack)
    }
    else {
      this.endInBack?.()
      this.endInBack = undefined
    }
    media.sound = sound
    media.isMicrophoneOn = isOn
  }

  private applySound(): void {
    const { sound, isMicrophoneOn, isSilenced } = this.media
    if (sound)
      sound.enabled = isMicrophoneOn && !isSilenced
  }

  private showCamera(camera: MediaStreamTrack | undefined): void {
    if (camera !== this.camera)
      this.camera?.stop()
    this.camera = camera
    if (camera)
      camera.onended = () => camera === this.camera && this.showCamera(undefined)
    this.show()
  }

  private show(): void {
    const { media } = this
    media.isCameraOn = !!this.camera
    media.isSharing = !!this.screen
    media.picture = this.screen ?? this.camera
  }
}
