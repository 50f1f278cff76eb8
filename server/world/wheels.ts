import type { Stored } from './collection'
import type { WheelPrize } from '@/wire/wheel'
import { defineCollection } from './collection'

/** One game of a user at the prize wheel, with many spins. The app calls its id `recordId`. */
export interface Wheel extends Stored {
  uid: number
  begun: number
  until: number
  score: number
  ingots: number
  /** How many of each beast card the user has won, in the order of `CARDS`; the game is won with all five kinds. */
  cards: number[]
  spins: number
  watched: number
  /** When the user won the game by getting the last missing kind of beast card */
  won?: number
}

export const wheels = defineCollection<Wheel>('wheels')
const wheelsOf = wheels.index(wheel => wheel.uid)
export const lastWheelOfUser = (uid: number) => wheelsOf(uid).sort((one, other) => one.id - other.id).at(-1)
export const completedWheels = wheels.index(wheel => !!wheel.won)

export interface PrizeDraw extends Stored, Pick<WheelPrize, 'type' | 'value'> {
  uid: number
  time: number
}
export const prizeDraws = defineCollection<PrizeDraw>('wheelDraws')
export const prizeDrawsOf = prizeDraws.index(draw => draw.uid)

/** A friend (`uid`) has given the owner of a wheel extra spins. */
export interface Assist extends Stored {
  wheel: number
  uid: number
  time: number
  isNew: boolean
}
export const assists = defineCollection<Assist>('wheelAssists')
export const assistsFor = assists.index(assist => assist.wheel)

/** Prizes that the next spins win, whoever spins; set under `/dev` to try things out */
export const nextPrizes: { value: string }[] = []
