import type { AdReward } from '@/wire/advertisement'
import { adTicket } from '@/wire/advertisement'
import { ajax } from './client'

const post = { method: 'POST', isJson: true, needToken: true } as const

/** Where no ad service is connected, the app itself reports the start and the end of an advertisement. */
export const reportAdStarted = (reward: AdReward) => ajax({ url: '/advertisement/start', data: reward, reads: adTicket, ...post })
export const reportAdWatched = (ticket: string, quiet = false) => ajax({ url: '/advertisement/watched', data: { ticket }, quiet, ...post, makes: `viewing ${ticket}` })
