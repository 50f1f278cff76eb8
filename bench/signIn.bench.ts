import type { Measure } from './run'
import { withBrowserModule } from './browserModule'
import { measureMedians } from './measureMedians'

/** Measures storing the account data of the first sign-in on a device. */
export default function (): Promise<Measure[]> {
  return withBrowserModule('bench/signInPage.ts', async (run) => {
    await run('signIn')
    const filled = await measureMedians(9, () => run('measureStoringAccountData'))
    return [{ name: 'keeping 3,000 friends and 40 groups, beside their bare rows', ...filled, limit: 3 }]
  })
}
