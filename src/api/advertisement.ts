import type { AdReward } from '@/wire/advertisement'
import { adTicket } from '@/wire/advertisement'
import { ajax } from './client'

const post = { method: 'POST', isJson: true, needToken: true } as const

/** Where no service shows advertisements, the app itself says that one begins, and that it was watched. */
export const advertisementBegins = (reward: AdReward) => ajax({ url: '/advertisement/start', data: reward, reads: adTicket, ...post })
export const advertisementWatched = (ticket: string, quiet = false) => ajax({ url: '/advertisement/watched', data: { ticket }, quiet, ...post, makes: `viewing ${ticket}` })
