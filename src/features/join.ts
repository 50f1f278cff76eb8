import type { Relay, relays } from '@/messaging/relays'
import { relayTo } from '@/messaging/relays'
import { keepIndex } from './search/indexing'

/** What takes the packets of a feature */
const takers: Partial<Record<keyof typeof relays, () => Promise<Relay>>> = {
  checkCall: () => import('./calls/packets').then(({ checkCall }) => checkCall),
}

for (const [name, load] of Object.entries(takers))
  relayTo(name as keyof typeof relays, load)

keepIndex()
