import { onPanel, panel } from './panel'
import { onPhone } from './shell'
import { getStorage, removeStorage, setStorage } from './storage'

export type PermissionName = 'photos' | 'camera' | 'position' | 'microphone' | 'calendar' | 'overlay' | 'notices'
/** blocked: refused for good, only the system's settings help */
export type PermissionState = 'granted' | 'refused' | 'blocked' | 'ask'

/** What the panel plays in place of the browser's own answer */
const played = new Map<string, PermissionState>()
onPanel('permission', ({ name, state }) => played.set(name, state))
// Whoever says where the phone is has allowed it to tell.
onPanel('position', ({ at }) => at ? played.set('position', 'granted') : played.delete('position'))
export const isPlayed = (name: PermissionName): boolean => played.has(name)

const FROM_PLUGIN: Record<string, PermissionState> = {
  'granted': 'granted',
  'limited': 'granted',
  'denied': 'blocked',
  'prompt': 'ask',
  'prompt-with-rationale': 'refused',
}

/** How the last opening ended. Web views don't say what was granted, whatever the user has answered. */
const MICROPHONE = 'microphone'

async function ofPhone(name: PermissionName, ask: boolean): Promise<PermissionState> {
  if (name === 'photos' || name === 'camera') {
    const { Camera } = await import('@capacitor/camera')
    const states = await (ask ? Camera.requestPermissions({ permissions: [name] }) : Camera.checkPermissions())
    return FROM_PLUGIN[states[name]]
  }
  if (name === 'position') {
    const { Geolocation } = await import('@capacitor/geolocation')
    const states = await (ask ? Geolocation.requestPermissions() : Geolocation.checkPermissions()).catch(() => undefined)
    // While the phone's own switch for positions is off the plug-in doesn't answer. Asking for the position then offers
    // to turn it on.
    if (!states)
      return ask ? 'granted' : 'ask'
    // A rough position is enough.
    return states.coarseLocation === 'granted' ? 'granted' : FROM_PLUGIN[states.location]
  }
  if (name === 'notices') {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    return FROM_PLUGIN[(await (ask ? LocalNotifications.requestPermissions() : LocalNotifications.checkPermissions())).display]
  }
  if (name === 'microphone')
    return ask ? askMicrophone() : getStorage(MICROPHONE) === 'granted' ? 'granted' : 'ask'
  if (name === 'calendar') {
    const { CalendarPermissionScope, CapacitorCalendar } = await import('@ebarooni/capacitor-calendar')
    // With the right to write alone, the app couldn't delete its own entries.
    const { result } = await (ask ? CapacitorCalendar.requestFullCalendarAccess() : CapacitorCalendar.checkPermission({ scope: CalendarPermissionScope.READ_CALENDAR }))
    return FROM_PLUGIN[result]
  }
  // The floating window asks for its permission when it opens.
  return 'granted'
}

/** By the user, or by the site that the app stands in */
const REFUSALS = ['NotAllowedError', 'SecurityError']
/** The device may be opened, but another app uses it, or it isn't there. */
export const isOutOfReach = (error: unknown): boolean => error instanceof DOMException && !REFUSALS.includes(error.name)

/** Opens microphone or camera. */
export async function openMedia(wish: MediaStreamConstraints): Promise<MediaStream> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia(wish)
    if (onPhone && wish.audio)
      setStorage(MICROPHONE, 'granted')
    return stream
  }
  catch (error) {
    const isRefused = error instanceof DOMException && error.name === 'NotAllowedError'
    if (onPhone && wish.audio && isRefused && getStorage(MICROPHONE) === 'granted')
      removeStorage(MICROPHONE)
    throw error
  }
}

/** The first refusal is quiet: the phone may ask once more. */
async function askMicrophone(): Promise<PermissionState> {
  const wasRefused = getStorage(MICROPHONE) === 'refused'
  const state = await ofBrowser('microphone', true)
  if (state === 'granted')
    return state
  setStorage(MICROPHONE, 'refused')
  return wasRefused ? 'blocked' : 'refused'
}

const MEDIA = { camera: { video: true }, microphone: { audio: true } }
/** What browsers ask the user for, as they call it */
const ASKED = { camera: 'camera', microphone: 'microphone', position: 'geolocation' }
const isAsked = (name: PermissionName): name is keyof typeof ASKED => name in ASKED

const FIND_MS = 10_000

/** A browser asks when it is asked where it is. One that doesn't know is allowed to tell all the same. */
function askPosition(): Promise<PermissionState> {
  return new Promise((resolve) => {
    const refused = ({ code, PERMISSION_DENIED }: GeolocationPositionError) => resolve(code === PERMISSION_DENIED ? 'blocked' : 'granted')
    navigator.geolocation.getCurrentPosition(() => resolve('granted'), refused, { maximumAge: Infinity, timeout: FIND_MS })
  })
}

/** On Android, browsers show notices only from a service worker, which this app has none of. */
const canShowNotices = () => 'Notification' in window && !/Android/.test(navigator.userAgent)

const FROM_BROWSER: Record<NotificationPermission, PermissionState> = { granted: 'granted', denied: 'blocked', default: 'ask' }

async function ofBrowser(name: PermissionName, ask: boolean): Promise<PermissionState> {
  if (name === 'notices' && panel)
    return 'granted'
  if (name === 'notices')
    return canShowNotices() ? FROM_BROWSER[ask ? await Notification.requestPermission() : Notification.permission] : 'blocked'
  if (!isAsked(name))
    return 'granted'
  if (!ask) {
    const status = await navigator.permissions.query({ name: ASKED[name] as globalThis.PermissionName }).catch(() => undefined)
    return status?.state === 'granted' ? 'granted' : status?.state === 'denied' ? 'blocked' : 'ask'
  }
  if (name === 'position')
    return askPosition()
  try {
    const stream = await openMedia(MEDIA[name])
    stream.getTracks().forEach(track => track.stop())
    return 'granted'
  }
  catch (error) {
    // Whoever opens it says so.
    if (isOutOfReach(error))
      return 'granted'
    const dismissed = error instanceof DOMException && /dismissed/i.test(error.message)
    return dismissed ? 'refused' : 'blocked'
  }
}

const ask = (name: PermissionName, prompt: boolean) => onPhone ? ofPhone(name, prompt) : ofBrowser(name, prompt)

/** The state without asking the user. */
export async function grantOf(name: PermissionName): Promise<PermissionState> {
  return played.get(name) ?? ask(name, false)
}

export async function request(name: PermissionName): Promise<PermissionState> {
  const state = played.get(name)
  return state && state !== 'ask' ? state : ask(name, true)
}
