import type { AdReward } from '@/wire/advertisement'
import { adTicket } from '@/wire/advertisement'
import { ajax } from './client'

const post = { method: 'POST', isJson: true, needToken: true } as const

/**
 * Reports the start of an advertisement, and returns the ticket to pass to `reportAdWatched`. Only used without an ad
 * service, which would tell the server by itself what was watched.
 */
export const requestAdTicket = (reward: AdReward) => ajax({ url: '/advertisement/start', data: reward, reads: adTicket, ...post })
export const reportAdWatched = (ticket: string, quiet = false) => ajax({ url: '/advertisement/watched', data: { ticket }, quiet, ...post, makes: `viewing ${ticket}` })
