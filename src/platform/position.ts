import { onDevPanelMessage } from './devPanel'
import { isNativeApp, platform } from './platform'

/** A position in the coordinate system of Chinese maps (GCJ-02), which the whole app uses */
export interface Position {
  latitude: number
  longitude: number
}

const POSITION_OPTIONS = { enableHighAccuracy: true, timeout: 10_000, maximumAge: 60_000 }
/** Indoors, iPhones search for about 10 s before they return the best position that they have found. */
const IPHONE_TIMEOUT_MS = 20_000

let simulatedPosition: Position | undefined
onDevPanelMessage('position', ({ at }) => {
  const [latitude, longitude] = at.split(',').map(Number)
  simulatedPosition = at ? { latitude, longitude } : undefined
})

const locateByBrowser = () => new Promise<GeolocationPosition>((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject, POSITION_OPTIONS))

/** Matches the plug-in's error codes for a missing permission and for disabled location. */
const NOT_ALLOWED = /-00(?:0[379]|17)$/

async function locateByPhone() {
  const { Geolocation } = await import('@capacitor/geolocation')
  // The check fails if location is turned off.
  const permissions = await Geolocation.checkPermissions().catch(() => undefined)
  // Users who allow only the approximate position would be asked for the precise one each time.
  const isApproximate = permissions?.coarseLocation === 'granted' && permissions.location !== 'granted'
  try {
    const timeout = platform === 'ios' ? IPHONE_TIMEOUT_MS : POSITION_OPTIONS.timeout
    return await Geolocation.getCurrentPosition({ ...POSITION_OPTIONS, timeout, enableHighAccuracy: !isApproximate })
  }
  catch (error) {
    // On Android, the plug-in needs location services that many phones in China lack. The web view finds the position
    // without them.
    if (platform === 'ios' || NOT_ALLOWED.test((error as { code?: string }).code ?? ''))
      throw error
    return locateByBrowser()
  }
}

async function locate(): Promise<Position> {
  if (simulatedPosition)
    return simulatedPosition
  const { coords } = isNativeApp ? await locateByPhone() : await locateByBrowser()
  return coords
}

/**
 * Returns the device's position, converted from WGS-84 to the coordinates of Chinese maps. Rejects if it is unknown or
 * refused.
 */
export async function getDevicePosition(): Promise<Position> {
  const [position, { default: gcoord }] = await Promise.all([locate(), import('gcoord')])
  const [longitude, latitude] = gcoord.transform([position.longitude, position.latitude], gcoord.WGS84, gcoord.GCJ02)
  return { latitude, longitude }
}
