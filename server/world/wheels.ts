import type { Stored } from './collection'
import type { WheelPrize } from '@/wire/wheel'
import { defineCollection } from './collection'

/** A user's turn at the prize wheel; `recordId` in the app's data is its id. */
export interface Wheel extends Stored {
  uid: number
  begun: number
  until: number
  score: number
  ingots: number
  /** Number of copies of each beast card, in the order of `CARDS` */
  cards: number[]
  spins: number
  watched: number
  /** When the user completed the collection */
  won?: number
}

export const wheels = defineCollection<Wheel>('wheels')
const wheelsOf = wheels.index(wheel => wheel.uid)
export const lastWheelOf = (uid: number) => wheelsOf(uid).sort((one, other) => one.id - other.id).at(-1)
export const completedWheels = wheels.index(wheel => !!wheel.won)

export interface PrizeDraw extends Stored, Pick<WheelPrize, 'type' | 'value'> {
  uid: number
  time: number
}
export const prizeDraws = defineCollection<PrizeDraw>('wheelDraws')
export const prizeDrawsOf = prizeDraws.index(draw => draw.uid)

/** A friend has helped with a wheel. */
export interface Assist extends Stored {
  wheel: number
  uid: number
  time: number
  isNew: boolean
}
export const assists = defineCollection<Assist>('wheelAssists')
export const assistsFor = assists.index(assist => assist.wheel)

/** The results of the next draws, for trying things out */
export const nextPrizes: { value: string }[] = []
