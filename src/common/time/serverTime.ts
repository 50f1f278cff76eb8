/** By how much the server's clock is ahead of the time since this page began */
let ahead: number | undefined

/** A phone's own clock may be wrong, and may move. What the server has said of the time counts on from there. */
export function heardServerTime(time: number): void {
  if (time > 0)
    ahead = time - performance.now()
}

/** Now, as the server would date it */
export const serverNow = (): number => ahead === undefined ? Date.now() : Math.round(ahead + performance.now())
