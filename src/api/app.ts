import { ajax } from './client'

export interface AppVersion {
  versionCode: number
  versionName: string
}

export const getAppVersion = () => ajax<AppVersion>({ url: '/app/getAppVersion', quiet: true })
