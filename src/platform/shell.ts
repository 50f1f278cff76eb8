import { Capacitor } from '@capacitor/core'

/** The shell that the app runs in. */
export const shell = Capacitor.getPlatform() as 'android' | 'ios' | 'web'
export const onPhone = shell !== 'web'
