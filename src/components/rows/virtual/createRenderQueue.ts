import { onScopeDispose } from 'vue'
import { useRowBudgetPerFrame } from './useRowBudgetPerFrame'

type RenderStep = () => void

/**
 * Renders off-screen content in small steps, a few per frame. Calls `onIdle` once no steps are left, but not if
 * `finish` has run the last ones.
 */
export function createRenderQueue(onIdle: () => void) {
  const takeBudget = useRowBudgetPerFrame()
  let waiting: RenderStep[] = []
  let frame = 0

  function runSteps(count: number) {
    cancelAnimationFrame(frame)
    for (const step of waiting.splice(0, count))
      step()
    frame = waiting.length ? requestAnimationFrame(next) : 0
  }
  function next() {
    runSteps(takeBudget(waiting.length))
    if (!waiting.length)
      onIdle()
  }
  onScopeDispose(() => cancelAnimationFrame(frame))

  return {
    busy: () => waiting.length > 0,
    /** `times`: how often the step runs. Each run should render only a little, such as one message. */
    add(step: RenderStep, times: number) {
      waiting.push(...Array.from({ length: times }, () => step))
      if (waiting.length)
        frame ||= requestAnimationFrame(next)
    },
    drop: (step: RenderStep) => void (waiting = waiting.filter(one => one !== step)),
    /** Runs all remaining steps at once, for example before scrolling to an element. */
    finish: () => runSteps(waiting.length),
  }
}

export type RenderQueue = ReturnType<typeof createRenderQueue>
