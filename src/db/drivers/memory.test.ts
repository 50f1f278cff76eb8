import { it } from 'vitest'
import { driverTests } from './driverTests'
import { open } from './memory'

it.each(Object.entries(driverTests))('%s', (_, holds) => holds(open))
