import type { Position } from '@/platform/position'

/** What a map must be able to do for this app, whoever draws it. Positions are those of Chinese maps. */
export interface MapEngine {
  view: () => MapSight
  region: () => MapRegion
  /** Moves there and resolves on arrival, or when somebody else has taken the map. */
  move: (to: Partial<MapSight>) => Promise<void>
  /** Holds an element without a size of its own at a position. */
  pin: (element: HTMLElement, at: Position) => Held
  line: (line: MapLine) => Held
  end: () => void
}

export interface MapSight extends Position {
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

export interface Held {
  remove: () => void
}

export interface MapBeginning {
  box: HTMLDivElement
  sight: MapSight
  zooms: [least: number, most: number]
  /** The map has begun to move. */
  moves: () => void
  /** It stands still again. */
  rests: () => void
}

/** No move takes longer; one that changes nothing is never reported. */
export const LONGEST_MOVE_MS = 1500
export const MOVE_MS = 300
