import { onScopeDispose } from 'vue'
import { usePace } from './pace'

type Piece = () => void

/** What stands beyond the screen is drawn piece by piece, a few a frame. `rest` follows the last one. */
export function useDrawQueue(rest: () => void) {
  const pace = usePace()
  let waiting: Piece[] = []
  let frame = 0

  function draw(count: number) {
    cancelAnimationFrame(frame)
    for (const piece of waiting.splice(0, count))
      piece()
    frame = waiting.length ? requestAnimationFrame(next) : 0
  }
  function next() {
    draw(pace(waiting.length))
    if (!waiting.length)
      rest()
  }
  onScopeDispose(() => cancelAnimationFrame(frame))

  return {
    busy: () => waiting.length > 0,
    /** The same piece may wait several times. */
    add(piece: Piece, times: number) {
      waiting.push(...Array.from({ length: times }, () => piece))
      if (waiting.length)
        frame ||= requestAnimationFrame(next)
    },
    drop: (piece: Piece) => void (waiting = waiting.filter(one => one !== piece)),
    /** Somebody can't wait. */
    finish: () => draw(waiting.length),
  }
}

export type DrawQueue = ReturnType<typeof useDrawQueue>
