/*
 * Reads a shared place from a message's JSON, rejects impossible coordinates and shortens long
 * texts.
 */
import type { Position } from '@/platform/position'
import { readFields } from '@/common/read'

export interface SharedPlace extends Position {
  name: string
  address: string
}

const LONGEST_LINE = 200
const SHAPE = { name: 'name', address: 'name', latitude: 'number', longitude: 'number' } as const

/** The place that a message shares; nothing when it lies nowhere on earth. */
export function readPlace(content: string): SharedPlace | undefined {
  const { name = '', address = '', latitude = Number.NaN, longitude = Number.NaN } = readFields(content, SHAPE) ?? {}
  // Written as a negation because comparisons with NaN are false: a missing latitude becomes NaN,
  // fails the test and is rejected, while exactly 90 or 180 passes.
  if (!(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180))
    return undefined
  return { name: name.slice(0, LONGEST_LINE), address: address.slice(0, LONGEST_LINE), latitude, longitude }
}
