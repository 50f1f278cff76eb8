import { onScopeDispose } from 'vue'
import { useFrameBudget } from './useFrameBudget'

type RenderStep = () => void

/** Renders off-screen content in small steps, a few per frame. `onIdle` is called after the last one. */
export function useRenderQueue(onIdle: () => void) {
  const takeBudget = useFrameBudget()
  let waiting: RenderStep[] = []
  let frame = 0

  function draw(count: number) {
    cancelAnimationFrame(frame)
    for (const piece of waiting.splice(0, count))
      piece()
    frame = waiting.length ? requestAnimationFrame(next) : 0
  }
  function next() {
    draw(takeBudget(waiting.length))
    if (!waiting.length)
      onIdle()
  }
  onScopeDispose(() => cancelAnimationFrame(frame))

  return {
    busy: () => waiting.length > 0,
    /** The same step can be queued several times. */
    add(piece: RenderStep, times: number) {
      waiting.push(...Array.from({ length: times }, () => piece))
      if (waiting.length)
        frame ||= requestAnimationFrame(next)
    },
    drop: (piece: RenderStep) => void (waiting = waiting.filter(one => one !== piece)),
    /** Runs all remaining steps at once, for example before scrolling to an element. */
    finish: () => draw(waiting.length),
  }
}

export type RenderQueue = ReturnType<typeof useRenderQueue>
