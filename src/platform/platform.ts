import { Capacitor } from '@capacitor/core'

/** The platform on which the app runs */
export const platform = Capacitor.getPlatform() as 'android' | 'ios' | 'web'
export const isNativeApp = platform !== 'web'

/** The server's number for this platform */
export const get_appType = (): 5 | 6 => platform === 'ios' ? 6 : 5
