import type { AppletInfo } from '@/wire/appletInfo'
import { ajax } from './client'

export const getAppletInfo = (appId: string) => ajax<AppletInfo>({ url: '/appletInfo/getAppletInfo', params: { appId }, needToken: true })
