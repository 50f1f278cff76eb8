import { onPanel } from './panel'
import { onPhone, shell } from './shell'

/** In the coordinates of Chinese maps (GCJ-02), like every position in this app */
export interface Position {
  latitude: number
  longitude: number
}

const FIND = { enableHighAccuracy: true, timeout: 10_000, maximumAge: 60_000 }

let played: Position | undefined
onPanel('position', ({ at }) => {
  const [latitude, longitude] = at.split(',').map(Number)
  played = at ? { latitude, longitude } : undefined
})

const ofBrowser = () => new Promise<GeolocationPosition>((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject, FIND))

/** What the user has refused or switched off, as the plug-in numbers it */
const NOT_ALLOWED = /-000[379]$/

async function ofPhone() {
  try {
    return await (await import('@capacitor/geolocation')).Geolocation.getCurrentPosition(FIND)
  }
  catch (error) {
    // Many phones have no services of Google's, which the plug-in asks; the web view asks the phone itself.
    if (shell === 'ios' || NOT_ALLOWED.test((error as { code?: string }).code ?? ''))
      throw error
    return ofBrowser()
  }
}

async function ofDevice(): Promise<Position> {
  if (played)
    return played
  const { coords } = onPhone ? await ofPhone() : await ofBrowser()
  return coords
}

/**
 * Where the device is. Rejects when it isn't known or the user refuses.
 * Phones and browsers speak of the whole world's coordinates (WGS-84); only here they are turned into those of the maps.
 */
export async function readPosition(): Promise<Position> {
  const [found, { default: gcoord }] = await Promise.all([ofDevice(), import('gcoord')])
  const [longitude, latitude] = gcoord.transform([found.longitude, found.latitude], gcoord.WGS84, gcoord.GCJ02)
  return { latitude, longitude }
}
