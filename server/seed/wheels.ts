import { wheelOf } from '../promotions/wheel'

/** Whose wheel the local wheel service shares (`server/areas/appletInfo.ts`) */
const PLAYER = 1

export const seedWheels = (): void => void wheelOf(PLAYER)
