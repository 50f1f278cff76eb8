/*
 * Runs each shared driver test separately on databases in memory.
 */
import { it } from 'vitest'
import { driverTests } from './driverTests'
import { openMemoryDatabase } from './memory'

it.each(Object.entries(driverTests))('%s', (_, holds) => holds(openMemoryDatabase))
