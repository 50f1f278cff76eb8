import { onPhone } from './shell'

/** In the coordinates of Chinese maps (GCJ-02) */
export interface Position {
  latitude: number
  longitude: number
}

const FIND = { enableHighAccuracy: true, timeout: 10_000, maximumAge: 60_000 }

/** Where the device is. Rejects when it isn't known or the user refuses. */
export async function readPosition(): Promise<Position> {
  const { coords } = onPhone
    ? await (await import('@capacitor/geolocation')).Geolocation.getCurrentPosition(FIND)
    : await new Promise<GeolocationPosition>((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject, FIND))
  const { default: gcoord } = await import('gcoord')
  const [longitude, latitude] = gcoord.transform([coords.longitude, coords.latitude], gcoord.WGS84, gcoord.GCJ02)
  return { latitude, longitude }
}
