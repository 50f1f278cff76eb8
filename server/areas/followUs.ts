/*
 * Lists the social accounts with public URLs for an icon and a QR picture, both named after the
 * account's id but kept in separate buckets.
 */
import type { Routes } from '../kernel'
import type { SocialAccount } from '@/wire/followUs'
import { publicFileUrl } from '../files/urls'
import { socialAccounts } from '../world/socialAccounts'

export function followUsPageRoutes(route: Routes) {
  route.get('/followUs/list', (request): SocialAccount[] => socialAccounts.all().map(({ id, name }) => ({
    name,
    iconImg: publicFileUrl(request, 'follow-us-icon', String(id)),
    qrImg: publicFileUrl(request, 'follow-us-code', String(id)),
  })))
}
