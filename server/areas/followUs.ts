import type { Routes } from '../kernel'
import type { SocialAccount } from '@/wire/followUs'
import { fileUrl } from '../files/urls'
import { socialAccounts } from '../world/socialAccounts'

export function companySocialAccountRoutes(route: Routes) {
  route.get('/followUs/list', (request): SocialAccount[] => socialAccounts.all().map(({ id, name }) => ({
    name,
    iconImg: fileUrl(request, 'follow-us-icon', String(id)),
    qrImg: fileUrl(request, 'follow-us-code', String(id)),
  })))
}
