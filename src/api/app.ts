import { appVersion } from '@/wire/app'
import { ajax } from './client'

export const getAppVersion = () => ajax({ reads: appVersion, url: '/app/getAppVersion', quiet: true })
