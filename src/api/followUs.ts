import { list } from '@/common/read'
import { followedPlace } from '@/wire/followUs'
import { ajax } from './client'

export const getGroupManage = () => ajax({ reads: list(followedPlace), url: '/followUs/list', isJson: true, needToken: true })
