import { appletInfo } from '@/wire/appletInfo'
import { ajax } from './client'

export const getAppletInfo = (appId: string) => ajax({ reads: appletInfo, url: '/appletInfo/getAppletInfo', params: { appId }, needToken: true })
