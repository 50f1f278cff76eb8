import type { AppVersion } from '@/wire/app'
import { ajax } from './client'

export const getAppVersion = () => ajax<AppVersion>({ url: '/app/getAppVersion', quiet: true })
