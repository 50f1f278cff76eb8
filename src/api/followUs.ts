/*
 * Fetches social accounts, whereas `getGroupManage` in `group.ts` fetches a group's managers.
 */
import { list } from '@/common/schema'
import { socialAccount } from '@/wire/followUs'
import { ajax } from './client'

export const getGroupManage = () => ajax({ reads: list(socialAccount), url: '/followUs/list', isJson: true, needToken: true })
