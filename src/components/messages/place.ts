import type { Position } from '@/platform/position'
import { readJson } from '@/common/json'

export interface SharedPlace extends Position {
  name: string
  address: string
}

const LONGEST_LINE = 200
const line = (value: unknown) => typeof value === 'string' ? value.slice(0, LONGEST_LINE) : ''

/** The place that a message shares; nothing when it lies nowhere on earth. */
export function readPlace(content: string): SharedPlace | undefined {
  const place = readJson<Record<keyof SharedPlace, unknown>>(content)
  const [latitude, longitude] = [place?.latitude, place?.longitude].map(value => Number.parseFloat(String(value)))
  if (!place || !(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180))
    return undefined
  return { name: line(place.name), address: line(place.address), latitude, longitude }
}
