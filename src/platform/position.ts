import { onPanelMessage } from './devPanel'
import { isNativeApp, platform } from './platform'

/** A position in the coordinate system of Chinese maps (GCJ-02), which the whole app uses */
export interface Position {
  latitude: number
  longitude: number
}

const POSITION_OPTIONS = { enableHighAccuracy: true, timeout: 10_000, maximumAge: 60_000 }

let simulated: Position | undefined
onPanelMessage('position', ({ at }) => {
  const [latitude, longitude] = at.split(',').map(Number)
  simulated = at ? { latitude, longitude } : undefined
})

const locateByBrowser = () => new Promise<GeolocationPosition>((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject, POSITION_OPTIONS))

/** Error codes of the plug-in for missing permission and disabled location */
const NOT_ALLOWED = /-000[379]$/

async function locateByPhone() {
  try {
    return await (await import('@capacitor/geolocation')).Geolocation.getCurrentPosition(POSITION_OPTIONS)
  }
  catch (error) {
    // The plug-in needs Google's services, which many phones lack; the web view works without.
    if (platform === 'ios' || NOT_ALLOWED.test((error as { code?: string }).code ?? ''))
      throw error
    return locateByBrowser()
  }
}

async function locate(): Promise<Position> {
  if (simulated)
    return simulated
  const { coords } = isNativeApp ? await locateByPhone() : await locateByBrowser()
  return coords
}

/**
 * Returns the device's position, converted from WGS-84 to the coordinates of Chinese maps. Rejects if it is unknown or
 * refused.
 */
export async function readPosition(): Promise<Position> {
  const [found, { default: gcoord }] = await Promise.all([locate(), import('gcoord')])
  const [longitude, latitude] = gcoord.transform([found.longitude, found.latitude], gcoord.WGS84, gcoord.GCJ02)
  return { latitude, longitude }
}
