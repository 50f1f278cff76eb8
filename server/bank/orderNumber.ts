import { randomInt } from 'node:crypto'
import { formatChinaTime } from '@/common/time/china'
import { now } from '../clock'

/** Creates an order number: the time and random digits, so that nobody can guess it. */
export const createOrderNumber = (): string => `${formatChinaTime(now()).replace(/\D/g, '')}${randomInt(1e10).toString().padStart(10, '0')}`
