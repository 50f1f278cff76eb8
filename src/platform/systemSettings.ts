import { isNativeApp } from './platform'

/** Opens this app's page in the system's settings. Returns false in browsers, which have none. */
export async function open_settings(): Promise<boolean> {
  if (!isNativeApp)
    return false
  const { AndroidSettings, IOSSettings, NativeSettings } = await import('capacitor-native-settings')
  await NativeSettings.open({ optionAndroid: AndroidSettings.ApplicationDetails, optionIOS: IOSSettings.App })
  return true
}

/**
 * Opens the system's location settings; on iPhones, the app's own settings, which include location. Does nothing in
 * browsers.
 */
export async function openLocationSettings(): Promise<void> {
  if (!isNativeApp)
    return
  const { AndroidSettings, IOSSettings, NativeSettings } = await import('capacitor-native-settings')
  await NativeSettings.open({ optionAndroid: AndroidSettings.Location, optionIOS: IOSSettings.App })
}
