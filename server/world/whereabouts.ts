import type { Stored } from './collection'
import { collection } from './collection'
import { users } from './people'

/** Where a user was when they last looked for people nearby */
export interface Point extends Stored {
  uid: number
  lng: number
  lat: number
}

/** `fid` says hello to `uid`. */
export interface Greeting extends Stored {
  fid: number
  uid: number
  content: string
  /** In kilometres, when it was sent */
  distance?: number
  createtime: number
  seen: boolean
}

export const points = collection<Point>('points')
const pointsOf = points.index(point => point.uid)
export const pointOf = (uid: number) => pointsOf(uid).at(0)

export const greetings = collection<Greeting>('greetings')
export const greetingsTo = greetings.index(greeting => greeting.uid)

export const KM_PER_DEGREE = 111.2
const radians = (degrees: number) => degrees * Math.PI / 180

type Place = Pick<Point, 'lng' | 'lat'>

/** In kilometres; exact enough for people who could meet */
export function distanceBetween(one: Place, other: Place): number {
  const across = (one.lng - other.lng) * Math.cos(radians((one.lat + other.lat) / 2))
  return Math.hypot(across, one.lat - other.lat) * KM_PER_DEGREE
}

/** People who were here from the start have no phones: wherever somebody looks around, some of them are there. */
const SETTLERS = 24

export function settlersAround({ lng, lat }: Place): Point[] {
  return users.all().filter(user => user.portrait).slice(0, SETTLERS).map(({ id }) => {
    const [turn, far] = [id * 2.4, (id * 37 % 100) ** 2 / 1000 + 0.08]
    return { id: 0, uid: id, lng: lng + Math.sin(turn) * far / KM_PER_DEGREE / Math.cos(radians(lat)), lat: lat + Math.cos(turn) * far / KM_PER_DEGREE }
  })
}
