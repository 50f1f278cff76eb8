/*
 * Turns a message's JSON into a place with valid coordinates and with texts of limited length.
 */
import type { Position } from '@/platform/position'
import { pickFieldsFromJson } from '@/common/schema'

export interface SharedPlace extends Position {
  name: string
  address: string
}

const MAX_LENGTH = 200
const PLACE_FIELDS = { name: 'name', address: 'name', latitude: 'number', longitude: 'number' } as const

/** Parses the content of a shared place; undefined if the coordinates are invalid. */
export function parseSharedPlace(content: string): SharedPlace | undefined {
  // Missing texts become empty and are accepted, but missing coordinates become NaN, which fails
  // both range checks below, so the whole place is rejected.
  const { name = '', address = '', latitude = Number.NaN, longitude = Number.NaN } = pickFieldsFromJson(content, PLACE_FIELDS) ?? {}
  if (!(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180))
    return undefined
  return { name: name.slice(0, MAX_LENGTH), address: address.slice(0, MAX_LENGTH), latitude, longitude }
}
