import { randomInt } from 'node:crypto'
import { chinaTime } from '@/common/time/china'
import { now } from '../clock'

/** The number of an order: when it was made, and digits that nobody guesses */
export const orderNumber = (): string => `${chinaTime(now()).replace(/\D/g, '')}${randomInt(1e10).toString().padStart(10, '0')}`
