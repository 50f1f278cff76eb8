import { onPhone } from './shell'

/** Opens the system's page of this app. A browser has none: its address bar leads there. */
export async function open_settings(): Promise<boolean> {
  if (!onPhone)
    return false
  const { AndroidSettings, IOSSettings, NativeSettings } = await import('capacitor-native-settings')
  await NativeSettings.open({ optionAndroid: AndroidSettings.ApplicationDetails, optionIOS: IOSSettings.App })
  return true
}

/** Opens the system's page on which the phone is allowed to know where it is. Apps of an iPhone reach only their own, where that stands, too. */
export async function open_location_settings(): Promise<void> {
  if (!onPhone)
    return
  const { AndroidSettings, IOSSettings, NativeSettings } = await import('capacitor-native-settings')
  await NativeSettings.open({ optionAndroid: AndroidSettings.Location, optionIOS: IOSSettings.App })
}
