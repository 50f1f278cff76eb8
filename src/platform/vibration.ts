import { onPhone } from './shell'

const SHORT_MS = 15

/** The short knock that answers a key or a long press. */
export async function vibrateShort(): Promise<void> {
  if (!onPhone)
    return void navigator.vibrate?.(SHORT_MS)
  const { Haptics, ImpactStyle } = await import('@capacitor/haptics')
  await Haptics.impact({ style: ImpactStyle.Light })
}
