import type { Position } from '@/platform/position'

/** What the app needs from a map, whichever implementation draws it. Positions use the Chinese coordinate system (GCJ-02). */
export interface MapEngine {
  view: () => MapPosition
  region: () => MapRegion
  /** Moves the map; resolves when it has arrived, or when another movement has replaced this one. */
  move: (to: Partial<MapPosition>) => Promise<void>
  /** Keeps an element at a position on the map. */
  pin: (element: HTMLElement, at: Position) => MapElement
  line: (line: MapLine) => MapElement
  end: () => void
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

/** Moves end after this time at the latest. A move without any effect triggers no event, so the end can't be awaited. */
export const MOVE_TIMEOUT_MS = 1500
export const MOVE_DURATION_MS = 300
