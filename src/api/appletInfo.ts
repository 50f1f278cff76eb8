import { ajax } from './client'

/** The newest package of a service that runs within the app */
export interface AppletInfo {
  version: number | string
  appletPath: string
}

export const getAppletInfo = (appId: string) => ajax<AppletInfo>({ url: '/appletInfo/getAppletInfo', params: { appId }, needToken: true })
