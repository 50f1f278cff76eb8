import type { Routes } from '../kernel'
import { REWARD } from '../messaging/limits'
import { mustBeMember } from '../messaging/posting'
import { Refusal } from '../refusal'
import { rewards } from '../world/rewards'

export function advertisement(route: Routes) {
  /** Stands in for the service that shows advertisements and knows who has watched one to its end. */
  route.post('/advertisement/watched', ({ actor, fields }): void => {
    const [extra, target] = [fields.number('extra'), fields.number('userId')]
    if (extra === REWARD.members)
      mustBeMember(actor.id, target)
    else if (target !== actor.id)
      throw new Refusal('奖励已失效')
    rewards.add({ extra, target })
  })
}
