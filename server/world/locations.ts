import type { Stored } from './collection'
import { defineCollection } from './collection'
import { users } from './people'

/** Where a user was when last searching for people nearby */
export interface UserLocation extends Stored {
  uid: number
  lng: number
  lat: number
}

/** `fid` has greeted `uid`, who was nearby. */
export interface Greeting extends Stored {
  fid: number
  uid: number
  content: string
  /** Distance between the two users in kilometres, when the greeting was sent */
  distance?: number
  createtime: number
  seen: boolean
}

export const userLocations = defineCollection<UserLocation>('points')
const locationsByUser = userLocations.index(point => point.uid)
export const locationOf = (uid: number) => locationsByUser(uid).at(0)

export const greetings = defineCollection<Greeting>('greetings')
export const greetingsTo = greetings.index(greeting => greeting.uid)

export const KM_PER_DEGREE = 111.2
const radians = (degrees: number) => degrees * Math.PI / 180

type Place = Pick<UserLocation, 'lng' | 'lat'>

/** Returns the distance between two places as if the earth were flat, which is exact enough for people nearby. */
export function distanceInKm(one: Place, other: Place): number {
  const across = (one.lng - other.lng) * Math.cos(radians((one.lat + other.lat) / 2))
  return Math.hypot(across, one.lat - other.lat) * KM_PER_DEGREE
}

/** How many seeded users appear near any position, so that a search finds somebody even if no real user is near */
const SIMULATED_USER_COUNT = 24

export function simulatedUserLocationsNear({ lng, lat }: Place): UserLocation[] {
  return users.all().filter(user => user.portrait).slice(0, SIMULATED_USER_COUNT).map(({ id }) => {
    const [angle, distanceKm] = [id * 2.4, (id * 37 % 100) ** 2 / 1000 + 0.08]
    return { id: 0, uid: id, lng: lng + Math.sin(angle) * distanceKm / KM_PER_DEGREE / Math.cos(radians(lat)), lat: lat + Math.cos(angle) * distanceKm / KM_PER_DEGREE }
  })
}
