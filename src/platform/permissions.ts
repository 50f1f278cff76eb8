import { devPanel, onDevPanelMessage } from './devPanel'
import { isNativeApp } from './platform'
import { getStoredValue, removeStoredValue, setStoredValue } from './storage'

export type PermissionName = 'photos' | 'camera' | 'position' | 'microphone' | 'calendar' | 'overlay' | 'notices'
/** "refused" can be asked for again; "blocked" can be changed only in the system's settings. */
export type PermissionState = 'granted' | 'refused' | 'blocked' | 'ask'

/** The permissions that the development panel simulates */
const simulatedStates = new Map<string, PermissionState>()
onDevPanelMessage('permission', ({ name, state }) => simulatedStates.set(name, state))
// Setting a position in the development panel also grants the permission to read it.
onDevPanelMessage('position', ({ at }) => at ? simulatedStates.set('position', 'granted') : simulatedStates.delete('position'))
export const isPermissionSimulated = (name: PermissionName): boolean => simulatedStates.has(name)

const FROM_PLUGIN: Record<string, PermissionState> = {
  'granted': 'granted',
  'limited': 'granted',
  'denied': 'blocked',
  'prompt': 'ask',
  'prompt-with-rationale': 'refused',
}

/**
 * Storage key for the result of the last attempt to use the microphone, because phone apps can't query that permission
 */
const MICROPHONE = 'microphone'

async function queryPhone(name: PermissionName, ask: boolean): Promise<PermissionState> {
  if (name === 'photos' || name === 'camera') {
    const { Camera } = await import('@capacitor/camera')
    const states = await (ask ? Camera.requestPermissions({ permissions: [name] }) : Camera.checkPermissions())
    return FROM_PLUGIN[states[name]]
  }
  if (name === 'position') {
    const { Geolocation } = await import('@capacitor/geolocation')
    const states = await (ask ? Geolocation.requestPermissions() : Geolocation.checkPermissions()).catch(() => undefined)
    // The plug-in rejects if location is turned off for the whole phone. Don't report a refusal then: reading the
    // position offers to turn location on.
    if (!states)
      return ask ? 'granted' : 'ask'
    // The permission for an approximate position is enough.
    return states.coarseLocation === 'granted' ? 'granted' : FROM_PLUGIN[states.location]
  }
  if (name === 'notices') {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    return FROM_PLUGIN[(await (ask ? LocalNotifications.requestPermissions() : LocalNotifications.checkPermissions())).display]
  }
  if (name === 'microphone')
    return ask ? requestMicrophone() : getStoredValue(MICROPHONE) === 'granted' ? 'granted' : 'ask'
  if (name === 'calendar') {
    const { CalendarPermissionScope, CapacitorCalendar } = await import('@ebarooni/capacitor-calendar')
    // Asks for full access, because deleting the app's own events also requires reading the calendar.
    const { result } = await (ask ? CapacitorCalendar.requestFullCalendarAccess() : CapacitorCalendar.checkPermission({ scope: CalendarPermissionScope.READ_CALENDAR }))
    return FROM_PLUGIN[result]
  }
  // Only "overlay" remains. It counts as granted, because the app opens no window over other apps.
  return 'granted'
}

/** Names of browser errors that mean a refusal, by the user or by the website that embeds the app */
const REFUSALS = ['NotAllowedError', 'SecurityError']
/**
 * Whether an error from opening microphone or camera has another reason than a missing permission, such as the device
 * being used by another app
 */
export const isDeviceUnavailableError = (error: unknown): boolean => error instanceof DOMException && !REFUSALS.includes(error.name)

/**
 * Opens microphone or camera, and rejects if the user refuses or the device isn't available. In phone apps, also
 * remembers whether the microphone is permitted.
 */
export async function openMicrophoneOrCamera(constraints: MediaStreamConstraints): Promise<MediaStream> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia(constraints)
    if (isNativeApp && constraints.audio)
      setStoredValue(MICROPHONE, 'granted')
    return stream
  }
  catch (error) {
    const isRefused = error instanceof DOMException && error.name === 'NotAllowedError'
    if (isNativeApp && constraints.audio && isRefused && getStoredValue(MICROPHONE) === 'granted')
      removeStoredValue(MICROPHONE)
    throw error
  }
}

/** Asks for the microphone. Only a second refusal counts as permanent, because the phone asks again after the first. */
async function requestMicrophone(): Promise<PermissionState> {
  const wasRefused = getStoredValue(MICROPHONE) === 'refused'
  const state = await queryBrowser('microphone', true)
  if (state === 'granted')
    return state
  setStoredValue(MICROPHONE, 'refused')
  return wasRefused ? 'blocked' : 'refused'
}

const MEDIA = { camera: { video: true }, microphone: { audio: true } }
/** The permissions that browsers can query, with the browsers' names for them */
const BROWSER_PERMISSIONS = { camera: 'camera', microphone: 'microphone', position: 'geolocation' }
const isBrowserPermission = (name: PermissionName): name is keyof typeof BROWSER_PERMISSIONS => name in BROWSER_PERMISSIONS

const POSITION_TIMEOUT_MS = 10_000

/**
 * Reads the position, which makes the browser ask for permission. If the position can't be found, that doesn't mean a
 * refusal.
 */
function requestPositionPermission(): Promise<PermissionState> {
  return new Promise((resolve) => {
    const refused = ({ code, PERMISSION_DENIED }: GeolocationPositionError) => resolve(code === PERMISSION_DENIED ? 'blocked' : 'granted')
    navigator.geolocation.getCurrentPosition(() => resolve('granted'), refused, { maximumAge: Infinity, timeout: POSITION_TIMEOUT_MS })
  })
}

/** Whether the browser can show notifications. On Android, it would need a service worker, which this app lacks. */
const canShowNotifications = () => 'Notification' in window && !/Android/.test(navigator.userAgent)

const FROM_BROWSER: Record<NotificationPermission, PermissionState> = { granted: 'granted', denied: 'blocked', default: 'ask' }

async function queryBrowser(name: PermissionName, ask: boolean): Promise<PermissionState> {
  if (name === 'notices' && devPanel)
    return 'granted'
  if (name === 'notices')
    return canShowNotifications() ? FROM_BROWSER[ask ? await Notification.requestPermission() : Notification.permission] : 'blocked'
  if (!isBrowserPermission(name))
    return 'granted'
  if (!ask) {
    const status = await navigator.permissions.query({ name: BROWSER_PERMISSIONS[name] as globalThis.PermissionName }).catch(() => undefined)
    return status?.state === 'granted' ? 'granted' : status?.state === 'denied' ? 'blocked' : 'ask'
  }
  if (name === 'position')
    return requestPositionPermission()
  try {
    const stream = await openMicrophoneOrCamera(MEDIA[name])
    stream.getTracks().forEach(track => track.stop())
    return 'granted'
  }
  catch (error) {
    // A missing or busy device isn't a refusal. The caller will report it when opening the device.
    if (isDeviceUnavailableError(error))
      return 'granted'
    const dismissed = error instanceof DOMException && /dismissed/i.test(error.message)
    return dismissed ? 'refused' : 'blocked'
  }
}

const query = (name: PermissionName, prompt: boolean) => isNativeApp ? queryPhone(name, prompt) : queryBrowser(name, prompt)

/** Returns the state of a permission without asking the user. */
export async function getPermissionState(name: PermissionName): Promise<PermissionState> {
  return simulatedStates.get(name) ?? query(name, false)
}

/** Asks the user for a permission, if the system still allows asking, and returns its state, such as "granted". */
export async function requestPermission(name: PermissionName): Promise<PermissionState> {
  const state = simulatedStates.get(name)
  return state && state !== 'ask' ? state : query(name, true)
}
