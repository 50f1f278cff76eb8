import type { BackgroundReason } from '@/platform/background'
import type { CameraFacing, CaptureOptions } from '@/platform/mediaCapture'
import { shallowReactive } from 'vue'
import { keepRunningInBackground } from '@/platform/background'
import { captureMicrophoneAndCamera, captureScreenTrack } from '@/platform/mediaCapture'

export interface CameraResolution {
  width: number
  height: number
}

/**
 * The microphone, camera and shared screen that this device sends. Reactive: `sound` and `picture` may change during a
 * call.
 */
export interface OwnMedia {
  readonly sound?: MediaStreamTrack
  /** The video that is sent: the shared screen while there is one, otherwise the camera */
  readonly picture?: MediaStreamTrack
  readonly isMicrophoneOn: boolean
  readonly isCameraOn: boolean
  readonly isSharing: boolean
  readonly facing: CameraFacing
  /** Whether somebody else has muted the user: `isMicrophoneOn` keeps the user's choice, but no sound is sent. */
  readonly isSilenced: boolean
}

/**
 * The microphone, camera and screen sharing of one call, meeting or live room. A failed operation changes nothing and
 * rejects. While the camera, loudspeaker or screen sharing is being switched, further requests to switch them are
 * ignored, except for those that close a device.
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
  /** The camera was turned off while it was opening or switching, so it's closed as soon as that has finished. */
  private closesCameraWhenReady = false
  /**
   * Number of the latest request for each device. If an earlier request finishes late, the device that it has opened is
   * closed again.
   */
  private microphoneRequest = 0
  private cameraRequest = 0
  private stopBackgroundMode?: () => void

  constructor(private size: CameraResolution, facing: CameraFacing = 'user', private readonly backgroundReason: BackgroundReason = 'call') {
    this.media.facing = facing
  }

  async open({ microphone, camera }: { microphone: boolean, camera: boolean }): Promise<void> {
    if (!microphone && !camera)
      return
    const requests = { audio: microphone && ++this.microphoneRequest, video: camera && ++this.cameraRequest }
    const tracks = await this.capture({ sound: microphone || undefined, picture: camera ? this.cameraOptions() : undefined })
    for (const track of tracks) {
      if (track.kind === 'video' && requests.video === this.cameraRequest)
        this.setCameraTrack(track)
      else if (track.kind === 'audio' && requests.audio === this.microphoneRequest)
        this.setSound(track, true)
      else
        track.stop()
    }
  }

  /** Opens the microphone, or mutes it. Muting keeps it open, so that the first word isn't lost after unmuting. */
  async setMicrophone(on: boolean): Promise<void> {
    const { media } = this
    const request = ++this.microphoneRequest
    if (on && !media.sound) {
      const [sound] = await this.capture({ sound: true })
      if (request !== this.microphoneRequest)
        return sound.stop()
      this.setSound(sound, true)
    }
    media.isMicrophoneOn = on
    this.applySound()
  }

  setSilenced(isSilenced: boolean): void {
    this.media.isSilenced = isSilenced
    this.applySound()
  }

  /** Releases the microphone, so that other apps can use it. Muting doesn't. */
  closeMicrophone(): void {
    this.microphoneRequest++
    this.setSound(undefined, false)
    this.media.isSilenced = false
  }

  /** Switches between loudspeaker and earpiece, on phones that have both. */
  setSpeakerphone(isLoud: boolean): Promise<void> {
    return this.runUnlessBusy(async () => {
      const [sound] = await this.capture({ sound: isLoud ? 'speaker' : 'earpiece' })
      if (!this.media.sound)
        return sound.stop()
      this.setSound(sound, this.media.isMicrophoneOn)
    })
  }

  /** Turns the camera on or off. While it's off, so is the phone's camera indicator. */
  async setCamera(on: boolean): Promise<void> {
    this.cameraRequest++
    this.closesCameraWhenReady = !on && this.isBusy
    if (this.closesCameraWhenReady)
      return this.setCameraTrack(undefined)
    return this.runUnlessBusy(async () => {
      if (on === this.media.isCameraOn)
        return
      if (on)
        this.setCameraTrack((await this.capture({ picture: this.cameraOptions() }))[0])
      else
        this.setCameraTrack(undefined)
    })
  }

  /**
   * Switches between front and back camera. Phones can open only one at a time, so the first is closed before; if the
   * other one fails, the first is opened again.
   */
  switchCamera(): Promise<void> {
    return this.runUnlessBusy(async () => {
      const { media } = this
      const previous = media.facing
      // If the camera is off, it stays off; the choice of front or back applies when it's turned on.
      if (!this.camera) {
        media.facing = previous === 'user' ? 'environment' : 'user'
        return
      }
      this.camera?.stop()
      media.facing = previous === 'user' ? 'environment' : 'user'
      try {
        this.setCameraTrack((await this.capture({ picture: this.cameraOptions() }))[0])
      }
      catch (error) {
        media.facing = previous
        this.setCameraTrack(await this.capture({ picture: this.cameraOptions() }).then(([camera]) => camera, () => undefined))
        throw error
      }
    })
  }

  /** Changes the resolution of the camera. */
  async setSize(size: CameraResolution): Promise<void> {
    await this.camera?.applyConstraints({ width: { ideal: size.width }, height: { ideal: size.height } })
    this.size = size
  }

  share(): Promise<void> {
    return this.runUnlessBusy(async () => {
      const [screen] = this.stopIfCallEnded([await captureScreenTrack()])
      // On a shared screen, sharp text matters more than smooth movement.
      screen.contentHint = 'detail'
      // Besides the app's button, the system shows its own for ending screen sharing.
      screen.onended = () => this.stopSharing()
      this.screen = screen
      this.updatePicture()
    })
  }

  stopSharing(): void {
    this.screen?.stop()
    this.screen = undefined
    this.updatePicture()
  }

  close(): void {
    this.isClosed = true
    this.setSound(undefined, false)
    this.camera?.stop()
    this.screen?.stop()
    this.camera = this.screen = undefined
    this.updatePicture()
  }

  private cameraOptions = () => ({ facing: this.media.facing, ...this.size })

  /** Opens devices. Rejects if the call has ended. */
  private async capture(options: CaptureOptions): Promise<MediaStreamTrack[]> {
    return this.stopIfCallEnded(this.isClosed ? [] : await captureMicrophoneAndCamera(options))
  }

  /** If the call ended while devices were opening, closes them and throws. */
  private stopIfCallEnded(tracks: MediaStreamTrack[]): MediaStreamTrack[] {
    if (!this.isClosed)
      return tracks
    tracks.forEach(track => track.stop())
    throw new DOMException('closed', 'AbortError')
  }

  private async runUnlessBusy(work: () => Promise<void>): Promise<void> {
    if (this.isBusy)
      return
    this.isBusy = true
    try {
      await work()
    }
    finally {
      this.isBusy = false
      if (this.closesCameraWhenReady)
        this.setCameraTrack(undefined)
      this.closesCameraWhenReady = false
    }
  }

  /**
   * Replaces the microphone's track. A muted one is silent from its first moment. While a microphone is open, the app
   * keeps running in the background.
   */
  private setSound(sound: MediaStreamTrack | undefined, isOn: boolean): void {
    const { media } = this
    media.sound?.stop()
    if (sound) {
      sound.enabled = isOn && !media.isSilenced
      // If the microphone is unplugged, it's shown as off, and the next tap opens another one.
      sound.onended = () => sound === media.sound && this.setSound(undefined, false)
      this.stopBackgroundMode ??= keepRunningInBackground(this.backgroundReason)
    }
    else {
      this.stopBackgroundMode?.()
      this.stopBackgroundMode = undefined
    }
    media.sound = sound
    media.isMicrophoneOn = isOn
  }

  private applySound(): void {
    const { sound, isMicrophoneOn, isSilenced } = this.media
    if (sound)
      sound.enabled = isMicrophoneOn && !isSilenced
  }

  private setCameraTrack(camera: MediaStreamTrack | undefined): void {
    if (camera !== this.camera)
      this.camera?.stop()
    this.camera = camera
    if (camera)
      camera.onended = () => camera === this.camera && this.setCameraTrack(undefined)
    this.updatePicture()
  }

  private updatePicture(): void {
    const { media } = this
    media.isCameraOn = !!this.camera
    media.isSharing = !!this.screen
    media.picture = this.screen ?? this.camera
  }
}
