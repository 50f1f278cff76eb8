/** Keeps the screen on until the answer is called. The system takes it back whenever the app goes to the back. */
export function stayAwake(): () => void {
  const ended = new AbortController()
  let lock: Promise<WakeLockSentinel | undefined> = Promise.resolve(undefined)
  const ask = () => {
    if (!document.hidden && 'wakeLock' in navigator)
      lock = navigator.wakeLock.request('screen').catch(() => undefined)
  }
  document.addEventListener('visibilitychange', ask, { signal: ended.signal })
  ask()
  return () => {
    ended.abort()
    lock.then(sentinel => sentinel?.release())
  }
}
