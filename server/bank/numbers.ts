import { randomInt } from 'node:crypto'
import { now } from '../clock'
import { chinaTime } from './times'

/** The number of an order: when it was made, and digits that nobody guesses */
export const orderNumber = (): string => `${chinaTime(now()).replace(/\D/g, '')}${randomInt(1e10).toString().padStart(10, '0')}`
