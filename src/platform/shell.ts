import { Capacitor } from '@capacitor/core'

/** The shell that the app runs in. */
export const shell = Capacitor.getPlatform() as 'android' | 'ios' | 'web'
export const onPhone = shell !== 'web'

/** What the server calls this kind of phone */
export const get_appType = (): 5 | 6 => shell === 'ios' ? 6 : 5
