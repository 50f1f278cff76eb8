import type { AdReward } from '@/platform/advertisement'
import { ajax } from './client'

/** Where no service shows advertisements, the app itself says that one was watched. */
export const advertisementWatched = (reward: AdReward) => ajax({ url: '/advertisement/watched', method: 'POST', data: reward, isJson: true, needToken: true })
