import type { ChildProcess } from 'node:child_process'
import { fork } from 'node:child_process'
import { createRequire } from 'node:module'
import process from 'node:process'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { turns } from '@/common/flow/turns'

const IDLE_MS = 60_000

interface Task { id: number, input: unknown }
interface Progress { id: number, hasBegun?: boolean, output?: unknown, error?: string }

/**
 * Returns a function that calls the one which `module` hands to `serveTasks`, in a process of its own. A call that takes
 * longer than `timeoutMs` ends together with that process: whatever foreign data makes it do, the server isn't blocked.
 */
export function createChildTask<Input, Output>(module: string, timeoutMs: number): (input: Input) => Promise<Output> {
  const inTurn = turns()
  let child: ChildProcess | undefined
  let idle: NodeJS.Timeout | undefined
  let lastId = 0

  function start(): ChildProcess {
    const tsx = pathToFileURL(createRequire(import.meta.url).resolve('tsx')).href
    const started = fork(fileURLToPath(module), { execArgv: ['--import', tsx], serialization: 'advanced' })
    started.unref()
    started.channel?.unref()
    return started.once('exit', () => child = child === started ? undefined : child)
  }

  function stop(): void {
    child?.kill()
    child = undefined
  }

  const run = (input: Input) => new Promise<Output>((resolve, reject) => {
    clearTimeout(idle)
    const current = child ??= start()
    const id = ++lastId
    let timeout: NodeJS.Timeout | undefined

    function fail(): void {
      end(() => reject(new Error(`${module} ended before it answered`)))
    }
    function end(settle: () => void): void {
      clearTimeout(timeout)
      current.off('message', hear).off('exit', fail)
      idle = setTimeout(stop, IDLE_MS).unref()
      settle()
    }
    function hear({ id: answered, hasBegun, output, error }: Progress): void {
      if (answered !== id)
        return
      if (hasBegun)
        timeout = setTimeout(() => current.kill('SIGKILL'), timeoutMs)
      else
        end(() => error === undefined ? resolve(output as Output) : reject(new Error(error)))
    }
    current.on('message', hear).on('exit', fail)
    current.send({ id, input } satisfies Task)
  })
  return input => inTurn(() => run(input))
}

/** Answers the calls of `createChildTask`. */
export function serveTasks<Input, Output>(work: (input: Input) => Output): void {
  const send = (progress: Progress) => process.send?.(progress)
  process.on('message', ({ id, input }: Task) => {
    send({ id, hasBegun: true })
    try {
      send({ id, output: work(input as Input) })
    }
    catch (error) {
      send({ id, error: String(error) })
    }
  })
}
