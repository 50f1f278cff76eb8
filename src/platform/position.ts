import { onPanel } from './panel'
import { onPhone } from './shell'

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

async function ofDevice(): Promise<Position> {
  if (played)
    return played
  const { coords } = onPhone
    ? await (await import('@capacitor/geolocation')).Geolocation.getCurrentPosition(FIND)
    : await new Promise<GeolocationPosition>((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject, FIND))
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
