import type { Stored } from './collection'
import type { WheelPrize } from '@/wire/wheel'
import { collection } from './collection'

/** One person's activity; its id is the `recordId` of the wire. */
export interface Wheel extends Stored {
  uid: number
  begun: number
  until: number
  score: number
  ingots: number
  /** Copies of each beast card, in the order of `CARDS` */
  cards: number[]
  spins: number
  watched: number
  /** When all was collected */
  won?: number
}

export const wheels = collection<Wheel>('wheels')
const wheelsOf = wheels.index(wheel => wheel.uid)
/** A person's newest activity */
export const lastWheelOf = (uid: number) => wheelsOf(uid).sort((one, other) => one.id - other.id).at(-1)
export const wonWheels = wheels.index(wheel => !!wheel.won)

export interface Draw extends Stored, Pick<WheelPrize, 'type' | 'value'> {
  uid: number
  time: number
}
export const draws = collection<Draw>('wheelDraws')
export const drawsOf = draws.index(draw => draw.uid)

/** A friend has helped. */
export interface Assist extends Stored {
  wheel: number
  uid: number
  time: number
  isNew: boolean
}
export const assists = collection<Assist>('wheelAssists')
export const assistsFor = assists.index(assist => assist.wheel)

/** What the next draws bring, for trying things out */
export const nextPrizes: { value: string }[] = []
