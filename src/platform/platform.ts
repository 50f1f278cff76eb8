import { Capacitor } from '@capacitor/core'

export const platform = Capacitor.getPlatform() as 'android' | 'ios' | 'web'
export const isNativeApp = platform !== 'web'

/** Returns the number by which the server knows the platform: 6 for iPhones, 5 for Android and browsers. */
export const get_appType = (): 5 | 6 => platform === 'ios' ? 6 : 5
