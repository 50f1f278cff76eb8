import { onPhone } from './shell'

/** Hands an address to the app of this phone that takes it. False where there is none, and in browsers, which don't tell. */
export async function openApp(address: string): Promise<boolean> {
  if (!onPhone)
    return false
  const { AppLauncher } = await import('@capacitor/app-launcher')
  // iPhones take no address with signs that aren't encoded.
  return (await AppLauncher.openUrl({ url: new URL(address).href })).completed
}
