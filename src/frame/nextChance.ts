import { onNews } from './news'

/** The network is back, or a while has passed. */
export async function nextChance(pause: number): Promise<void> {
  let stop = () => {}
  const isBack = new Promise<void>(resolve => stop = onNews('networkBack', resolve))
  await Promise.race([isBack, new Promise(resolve => setTimeout(resolve, pause))])
  stop()
}
