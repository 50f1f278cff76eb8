import { it } from 'vitest'
import { contract } from './contract'
import { open } from './memory'

it.each(Object.entries(contract))('%s', (_, holds) => holds(open))
