import { isNativeApp } from './platform'

const SHORT_MS = 15

/** Vibrates briefly, as feedback for a key or a long press. */
export async function vibrateShort(): Promise<void> {
  if (!isNativeApp)
    return void navigator.vibrate?.(SHORT_MS)
  const { Haptics, ImpactStyle } = await import('@capacitor/haptics')
  await Haptics.impact({ style: ImpactStyle.Light })
}
