import { ajax } from './client'

/** A place elsewhere where the app's makers can be followed */
export interface FollowedPlace {
  name: string
  iconImg: string
  qrImg: string
}

export const getGroupManage = () => ajax<FollowedPlace[]>({ url: '/followUs/list', isJson: true, needToken: true, isList: true })
