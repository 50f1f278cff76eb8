/**
 * Keeps the screen on until the returned function is called. Browsers stop doing so when the app goes to the
 * background, so it is requested again whenever the app comes to the front.
 */
export function keepScreenOn(): () => void {
  const ended = new AbortController()
  let lock: Promise<WakeLockSentinel | undefined> = Promise.resolve(undefined)
  const requestLock = () => {
    if (!document.hidden && 'wakeLock' in navigator)
      lock = navigator.wakeLock.request('screen').catch(() => undefined)
  }
  document.addEventListener('visibilitychange', requestLock, { signal: ended.signal })
  requestLock()
  return () => {
    ended.abort()
    lock.then(sentinel => sentinel?.release())
  }
}
