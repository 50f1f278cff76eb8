import type { ChildProcess } from 'node:child_process'
import { fork } from 'node:child_process'
import { createRequire } from 'node:module'
import process from 'node:process'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { createQueue } from '@/common/flow/createQueue'

const IDLE_MS = 60_000

interface Task { id: number, input: unknown }
interface Progress { id: number, hasBegun?: boolean, output?: unknown, error?: string }

/**
 * Returns a function that runs a task in a child process; `module` must call `serveChildTasks` with the task's
 * function. When a task takes longer than `timeoutMs`, the process is killed, so that malicious input can't block the
 * server.
 */
export function createChildTask<Input, Output>(module: string, timeoutMs: number): (input: Input) => Promise<Output> {
  const enqueue = createQueue()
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
    function end(finish: () => void): void {
      clearTimeout(timeout)
      current.off('message', onProgress).off('exit', fail)
      idle = setTimeout(stop, IDLE_MS).unref()
      finish()
    }
    function onProgress({ id: answered, hasBegun, output, error }: Progress): void {
      if (answered !== id)
        return
      if (hasBegun)
        timeout = setTimeout(() => current.kill('SIGKILL'), timeoutMs)
      else
        end(() => error === undefined ? resolve(output as Output) : reject(new Error(error)))
    }
    current.on('message', onProgress).on('exit', fail)
    current.send({ id, input } satisfies Task)
  })
  return input => enqueue(() => run(input))
}

/** Called in the child process: runs each task that `createChildTask` sends with `work`, and returns its result. */
export function serveChildTasks<Input, Output>(work: (input: Input) => Output): void {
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
