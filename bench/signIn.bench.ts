import type { Measure } from './run'
import { compare } from './compare'
import { inPage } from './inPage'

/** Measures storing the account data of the first sign-in on a device. */
export default function (): Promise<Measure[]> {
  return inPage('bench/signInPage.ts', async (run) => {
    await run('signIn')
    const filled = await compare(9, () => run('fill'))
    return [{ name: 'keeping 3,000 friends and 40 groups, beside their bare rows', ...filled, limit: 3 }]
  })
}
