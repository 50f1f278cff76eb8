import type { Relay, relays } from '@/messaging/relays'
import { relayTo } from '@/messaging/relays'
import { callPlugin } from '@/platform/callPlugin'
import { keepIndex } from './search/indexing'

/** What takes the packets of a feature */
const takers: Partial<Record<keyof typeof relays, () => Promise<Relay>>> = {
  checkCall: async () => callPlugin ? (await import('./calls/nativeRtc')).checkNativeCall : (await import('./calls/packets')).checkCall,
}

for (const [name, load] of Object.entries(takers))
  relayTo(name as keyof typeof relays, load)

if (callPlugin)
  import('./calls/nativeRtc').then(({ followUser }) => followUser())

keepIndex()
