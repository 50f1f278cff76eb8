import type { FollowedPlace } from '@/wire/followUs'
import { ajax } from './client'

export const getGroupManage = () => ajax<FollowedPlace[]>({ url: '/followUs/list', isJson: true, needToken: true, isList: true })
