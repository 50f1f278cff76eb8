import { devPanel, onPanelMessage } from './devPanel'
import { isNativeApp } from './platform'
import { getStorage, removeStorage, setStorage } from './storage'

export type PermissionName = 'photos' | 'camera' | 'position' | 'microphone' | 'calendar' | 'overlay' | 'notices'
/** blocked: permanently refused; can be changed only in the system's settings */
export type PermissionState = 'granted' | 'refused' | 'blocked' | 'ask'

/** Permissions simulated by the development panel */
const simulated = new Map<string, PermissionState>()
onPanelMessage('permission', ({ name, state }) => simulated.set(name, state))
// Setting a position in the panel implies the permission.
onPanelMessage('position', ({ at }) => at ? simulated.set('position', 'granted') : simulated.delete('position'))
export const isPermissionSimulated = (name: PermissionName): boolean => simulated.has(name)

const FROM_PLUGIN: Record<string, PermissionState> = {
  'granted': 'granted',
  'limited': 'granted',
  'denied': 'blocked',
  'prompt': 'ask',
  'prompt-with-rationale': 'refused',
}

/** Storage key for the result of the last attempt to use the microphone, because web views can't query its permission */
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
    // If location is turned off in the system, the plug-in rejects. Requesting the position then offers to turn it on.
    if (!states)
      return ask ? 'granted' : 'ask'
    // An approximate position is enough.
    return states.coarseLocation === 'granted' ? 'granted' : FROM_PLUGIN[states.location]
  }
  if (name === 'notices') {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    return FROM_PLUGIN[(await (ask ? LocalNotifications.requestPermissions() : LocalNotifications.checkPermissions())).display]
  }
  if (name === 'microphone')
    return ask ? requestMicrophone() : getStorage(MICROPHONE) === 'granted' ? 'granted' : 'ask'
  if (name === 'calendar') {
    const { CalendarPermissionScope, CapacitorCalendar } = await import('@ebarooni/capacitor-calendar')
    // Deleting the app's own events also requires read access.
    const { result } = await (ask ? CapacitorCalendar.requestFullCalendarAccess() : CapacitorCalendar.checkPermission({ scope: CalendarPermissionScope.READ_CALENDAR }))
    return FROM_PLUGIN[result]
  }
  // The floating window requests its permission when it opens.
  return 'granted'
}

/** Refused by the user, or by the website that embeds the app */
const REFUSALS = ['NotAllowedError', 'SecurityError']
/** Whether microphone or camera failed for another reason than a missing permission, such as being used by another app */
export const isDeviceUnavailable = (error: unknown): boolean => error instanceof DOMException && !REFUSALS.includes(error.name)

/** Opens microphone or camera and remembers the microphone's permission. */
export async function openMicrophoneOrCamera(constraints: MediaStreamConstraints): Promise<MediaStream> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia(constraints)
    if (isNativeApp && constraints.audio)
      setStorage(MICROPHONE, 'granted')
    return stream
  }
  catch (error) {
    const isRefused = error instanceof DOMException && error.name === 'NotAllowedError'
    if (isNativeApp && constraints.audio && isRefused && getStorage(MICROPHONE) === 'granted')
      removeStorage(MICROPHONE)
    throw error
  }
}

/** Asks for the microphone. The first refusal isn't permanent, because the phone may ask again. */
async function requestMicrophone(): Promise<PermissionState> {
  const wasRefused = getStorage(MICROPHONE) === 'refused'
  const state = await queryBrowser('microphone', true)
  if (state === 'granted')
    return state
  setStorage(MICROPHONE, 'refused')
  return wasRefused ? 'blocked' : 'refused'
}

const MEDIA = { camera: { video: true }, microphone: { audio: true } }
/** Permissions that browsers know, with their names there */
const BROWSER_PERMISSIONS = { camera: 'camera', microphone: 'microphone', position: 'geolocation' }
const isBrowserPermission = (name: PermissionName): name is keyof typeof BROWSER_PERMISSIONS => name in BROWSER_PERMISSIONS

const POSITION_TIMEOUT_MS = 10_000

/** Requests the position, which makes the browser ask for permission. Failing to find the position doesn't mean a refusal. */
function requestPositionPermission(): Promise<PermissionState> {
  return new Promise((resolve) => {
    const refused = ({ code, PERMISSION_DENIED }: GeolocationPositionError) => resolve(code === PERMISSION_DENIED ? 'blocked' : 'granted')
    navigator.geolocation.getCurrentPosition(() => resolve('granted'), refused, { maximumAge: Infinity, timeout: POSITION_TIMEOUT_MS })
  })
}

/** Android browsers need a service worker for notifications, which this app lacks. */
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
    // The caller reports this when it opens the device.
    if (isDeviceUnavailable(error))
      return 'granted'
    const dismissed = error instanceof DOMException && /dismissed/i.test(error.message)
    return dismissed ? 'refused' : 'blocked'
  }
}

const query = (name: PermissionName, prompt: boolean) => isNativeApp ? queryPhone(name, prompt) : queryBrowser(name, prompt)

/** Returns the state of a permission without asking the user. */
export async function getPermissionState(name: PermissionName): Promise<PermissionState> {
  return simulated.get(name) ?? query(name, false)
}

export async function requestPermission(name: PermissionName): Promise<PermissionState> {
  const state = simulated.get(name)
  return state && state !== 'ask' ? state : query(name, true)
}
