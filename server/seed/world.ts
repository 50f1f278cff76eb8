/*
 * Rebuilds the whole test world: it empties all collections and then runs the seed functions one
 * after another. Where a new seed goes in the list matters, since people come first and shops,
 * merchants and train orders refer to them by id.
 */
import { clearWorld } from '../world/collection'
import { seedCoupons } from './coupons'
import { seedCustomerService } from './customerService'
import { seedDynamicsAndFollows } from './dynamics'
import { seedEmoticons } from './emoticons'
import { seedFavourites } from './favourites'
import { seedFeedback } from './feedback'
import { seedGroups } from './groups'
import { seedLiveRoomsAndDiamonds } from './live'
import { seedMessages } from './messages'
import { seedMoments } from './moments'
import { seedOfficials } from './officials'
import { seedOrganization } from './organization'
import { seedPartnerPlatformAccounts } from './partners'
import { seedPeople } from './people'
import { seedAllShopData } from './shop/shop'
import { seedCompanySocialAccounts } from './socialAccounts'
import { seedMerchantsAndReviews } from './stores'
import { seedTrainOrders } from './trains'
import { seedWheelGamesOfUsers } from './wheels'

/** The functions that create the seeded data, in the order to run: later ones need the records of earlier ones. */
const seeds = [seedPeople, seedOrganization, seedGroups, seedOfficials, seedPartnerPlatformAccounts, seedCoupons, seedCustomerService, seedEmoticons, seedMessages, seedMoments, seedDynamicsAndFollows, seedFavourites, seedCompanySocialAccounts, seedFeedback, seedMerchantsAndReviews, seedAllShopData, seedLiveRoomsAndDiamonds, seedTrainOrders, seedWheelGamesOfUsers]

export async function resetAndSeedWorld(): Promise<void> {
  // Seeds add records without checking for existing ones, so leftovers would end up in the world
  // twice.
  clearWorld()
  // Waits for each seed before starting the next. If one throws, the rest don't run and the world
  // stays partly filled.
  for (const seed of seeds)
    await seed()
}
