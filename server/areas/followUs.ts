import type { Routes } from '../kernel'
import type { FollowedPlace } from '@/wire/followUs'
import { addressOf } from '../files/addresses'
import { followedPlaces } from '../world/followedPlaces'

export function followUs(route: Routes) {
  route.get('/followUs/list', (call): FollowedPlace[] => followedPlaces.all().map(({ id, name }) => ({
    name,
    iconImg: addressOf(call, 'follow-us-icon', String(id)),
    qrImg: addressOf(call, 'follow-us-code', String(id)),
  })))
}
