/*
 * Registers the routes for a user's linked railway account and their list of frequent passengers.
 * Handlers convert the request fields and pass them, with the signed-in user's id, to
 * `trains/passengers`, which does the checking and storing.
 */
import type { Routes } from '../../kernel'
import type { FrequentPassenger, TrainAccountState } from '@/wire/trains'
import { decrypt } from '../../signIn/decrypt'
import { linkRailAccount, passengersOf, railAccountOf, removePassenger, savePassenger } from '../../trains/passengers'

export function railAccountAndPassengerRoutes({ get, post }: Routes) {
  get('/qnlt/user/getUserTrainPhone', ({ actor }): TrainAccountState => {
    const trainAccount = railAccountOf(actor.id)
    // `flag` tells whether an account is linked; without one, the account is sent as an empty
    // string instead of being left out.
    return { flag: trainAccount !== undefined, trainAccount: trainAccount ?? '' }
  })
  /** Links a railway account to the user. Accepts any password of at least six characters, and doesn't store it. */
  post('/qnlt/user/validateTrainAccount', ({ fields, actor }): void =>
    linkRailAccount(actor.id, decrypt(fields.text('trainAccount')), decrypt(fields.text('trainPassword'))))

  get('/qnlt/user/getFrequentPassengers', ({ actor }): FrequentPassenger[] => passengersOf(actor.id))
  // Without an `id` field, null is passed on instead of a number. The card number is stored in
  // capitals, so a final "x" and "X" are the same card.
  post('/qnlt/user/editFrequentPassenger', ({ fields, actor }): void => savePassenger(actor.id, {
    id: fields.has('id') ? fields.number('id') : null,
    passengerType: fields.number('passengerType'),
    name: fields.line('name'),
    cardNo: fields.line('cardNo').toUpperCase(),
    serialNumber: fields.number('serialNumber', 0),
    mobile: fields.line('mobile'),
    cardType: fields.number('cardType'),
  }))
  // The passenger is found by name and card, not by id, so the card number needs the same capitals
  // as when it was saved.
  post('/qnlt/user/deleteFrequentPassenger', ({ fields, actor }): void => removePassenger(actor.id, {
    name: fields.line('name'),
    cardType: fields.number('cardType'),
    cardNo: fields.line('cardNo').toUpperCase(),
  }))
}
