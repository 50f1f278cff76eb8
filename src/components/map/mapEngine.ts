import type { Position } from '@/platform/position'

/**
 * What the app needs from a map, whichever implementation draws it. Positions use the Chinese coordinate system
 * (GCJ-02).
 */
export interface MapEngine {
  view: () => MapPosition
  region: () => MapRegion
  /** Moves the map; resolves when it has arrived, or when another movement has replaced this one. */
  move: (to: Partial<MapPosition>) => Promise<void>
  /** Keeps an element at a position on the map. */
  addElement: (element: HTMLElement, at: Position) => MapElement
  addLine: (line: MapLine) => MapElement
  destroy: () => void
}

export interface MapPosition extends Position {
  zoom: number
}

export interface MapRegion {
  southwest: Position
  northeast: Position
}

export interface MapLine {
  points: Position[]
  colour: string
  width: number
}

export interface MapElement {
  remove: () => void
}

export interface MapOptions {
  box: HTMLDivElement
  initialView: MapPosition
  zooms: [least: number, most: number]
  onMoveStart: () => void
  onMoveEnd: () => void
}

/**
 * `move` resolves after this time at the latest: if the map is already there, no event reports the end of the movement.
 */
export const MOVE_TIMEOUT_MS = 1500
export const MOVE_DURATION_MS = 300
