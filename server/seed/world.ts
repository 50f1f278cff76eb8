import { clearWorld } from '../world/collection'
import { seedCoupons } from './coupons'
import { seedCustomerService } from './customerService'
import { seedDynamics } from './dynamics'
import { seedEmoticons } from './emoticons'
import { seedFavourites } from './favourites'
import { seedGroups } from './groups'
import { seedIdeas } from './ideas'
import { seedLive } from './live'
import { seedMessages } from './messages'
import { seedMoments } from './moments'
import { seedOfficials } from './officials'
import { seedOrganization } from './organization'
import { seedPartners } from './partners'
import { seedPeople } from './people'
import { seedShop } from './shop/shop'
import { seedSocialAccounts } from './socialAccounts'
import { seedStores } from './stores'
import { seedTrainOrders } from './trains'
import { seedWheels } from './wheels'

/** In this order, because later ones need the records of earlier ones */
const seeds = [seedPeople, seedOrganization, seedGroups, seedOfficials, seedPartners, seedCoupons, seedCustomerService, seedEmoticons, seedMessages, seedMoments, seedDynamics, seedFavourites, seedSocialAccounts, seedIdeas, seedStores, seedShop, seedLive, seedTrainOrders, seedWheels]

/** Deletes all data and creates the seeded data. */
export async function seedWorld(): Promise<void> {
  clearWorld()
  for (const seed of seeds)
    await seed()
}
