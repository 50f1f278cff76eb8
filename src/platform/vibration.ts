import { isNativeApp } from './platform'

const SHORT_MS = 15

/** A short vibration as feedback for a key or long press */
export async function vibrateShort(): Promise<void> {
  if (!isNativeApp)
    return void navigator.vibrate?.(SHORT_MS)
  const { Haptics, ImpactStyle } = await import('@capacitor/haptics')
  await Haptics.impact({ style: ImpactStyle.Light })
}
