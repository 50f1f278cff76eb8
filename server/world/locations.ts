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
  /** In kilometres, when the greeting was sent */
  distance?: number
  createtime: number
  seen: boolean
}

export const userLocations = defineCollection<UserLocation>('points')
const pointsOf = userLocations.index(point => point.uid)
export const locationOf = (uid: number) => pointsOf(uid).at(0)

export const greetings = defineCollection<Greeting>('greetings')
export const greetingsTo = greetings.index(greeting => greeting.uid)

export const KM_PER_DEGREE = 111.2
const radians = (degrees: number) => degrees * Math.PI / 180

type Place = Pick<UserLocation, 'lng' | 'lat'>

/** Distance in kilometres; ignores the earth's curvature, which is exact enough nearby. */
export function distanceBetween(one: Place, other: Place): number {
  const across = (one.lng - other.lng) * Math.cos(radians((one.lat + other.lat) / 2))
  return Math.hypot(across, one.lat - other.lat) * KM_PER_DEGREE
}

/** Seeded users have no phones. So that nobody searches in vain, places some of them around any position. */
const SEEDED_NEARBY = 24

export function seededUsersAround({ lng, lat }: Place): UserLocation[] {
  return users.all().filter(user => user.portrait).slice(0, SEEDED_NEARBY).map(({ id }) => {
    const [turn, far] = [id * 2.4, (id * 37 % 100) ** 2 / 1000 + 0.08]
    return { id: 0, uid: id, lng: lng + Math.sin(turn) * far / KM_PER_DEGREE / Math.cos(radians(lat)), lat: lat + Math.cos(turn) * far / KM_PER_DEGREE }
  })
}
