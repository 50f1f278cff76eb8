/*
 * Keeps the railway account linked to each user and the passengers saved under it. An account has
 * to be linked before a passenger can be saved; listing without one gives an empty list. Reads,
 * edits and removals go through ownPassengers, so they reach just the rows of the account linked
 * at that moment. Saving runs a chain of refusals and writes the passenger last. A telephone
 * number that isn't known yet ends the attempt with a refusal until its stored check is marked as
 * sent.
 */
import type { RailPassenger } from '../world/trains'
import type { FrequentPassenger, PassengerChange } from '@/wire/trains'
import { CARD_TYPES, IDENTITY_VERIFIED, PASSENGER_TYPES, SMS_VERIFICATION_REQUIRED } from '@/wire/trains'
import { Refusal } from '../refusal'
import { users } from '../world/people'
import { railAccounts, railAccountsOf, railPassengers, railPassengersOf, smsChecks } from '../world/trains'

/** A user's railway account, and the passengers saved there */

export const railAccountOf = (uid: number): string | undefined => railAccountsOf(uid)[0]?.trainAccount

const MIN_PASSWORD_LENGTH = 6

/**
 * A user has one linked account at a time, so older links are removed first. Saved passengers
 * aren't touched: those of the former account drop out of ownPassengers and come back if the same
 * account name is linked again.
 */
export function linkRailAccount(uid: number, trainAccount: string, password: string): void {
  if (!trainAccount.trim() || password.length < MIN_PASSWORD_LENGTH)
    throw new Refusal('用户名或密码错误，请重新输入')
  railAccountsOf(uid).forEach(({ id }) => railAccounts.remove(id))
  railAccounts.add({ uid, trainAccount })
}

function getRailAccount(uid: number): string {
  const account = railAccountOf(uid)
  if (!account)
    throw new Refusal('请先登录12306账号')
  return account
}

/** Returns the passengers saved in the user's linked railway account, first added first. */
const ownPassengers = (uid: number) => railPassengersOf(uid).filter(({ trainAccount }) => trainAccount === railAccountOf(uid)).sort((one, other) => one.id - other.id)

/**
 * Passenger types count from 1, so type 1 reads entry 0 of PASSENGER_TYPES. The card type must
 * exist in CARD_TYPES, or reading its title throws; ensureValidPassenger refuses unknown ones
 * before they are stored.
 */
const toFrequentPassenger = ({ id, name, passengerType, cardType, cardNo, mobile, serialNumber, identityVerifyStatus }: Readonly<RailPassenger>): FrequentPassenger => ({
  id,
  name,
  passengerType,
  passengerTypeName: PASSENGER_TYPES[passengerType - 1],
  cardType,
  cardTypeName: CARD_TYPES.find(one => one.id === cardType)!.title,
  cardNo,
  mobile,
  serialNumber,
  identityVerifyStatus,
})

export const passengersOf = (uid: number): FrequentPassenger[] => ownPassengers(uid).map(toFrequentPassenger)

const MAX_PASSENGERS = 30
const ID_CARD = 1

function ensureValidPassenger({ name, cardNo, cardType, passengerType, mobile }: PassengerChange): void {
  if (!name.trim())
    throw new Refusal('请填写乘客姓名')
  const isKnown = PASSENGER_TYPES[passengerType - 1] && CARD_TYPES.some(({ id }) => id === cardType)
  // An identity card needs 17 digits and then a digit or X, 18 characters in all; other documents
  // need 7 to 12 letters or digits.
  if (!isKnown || !(cardType === ID_CARD ? /^\d{17}[\dX]$/i : /^[\dA-Z]{7,12}$/i).test(cardNo))
    throw new Refusal('证件号码有误，请核对后重新填写')
  if (!/^1\d{10}$/.test(mobile))
    throw new Refusal('手机号有误，请核对后重新填写')
}

const isSamePassenger = (one: Omit<PassengerChange, 'id'>, other: Omit<PassengerChange, 'id'>) =>
  (['name', 'cardNo', 'cardType', 'passengerType', 'mobile'] as const).every(field => one[field] === other[field])

/**
 * Throws until a passenger's telephone number is verified by text message, unless it's the user's own or was saved
 * before.
 */
function ensureTelephoneVerified(uid: number, change: PassengerChange): void {
  const { mobile } = change
  const isKnown = users.get(uid)?.telephone.replace('+86', '') === mobile || ownPassengers(uid).some(one => one.mobile === mobile)
  const smsCheck = smsChecks.all().find(one => one.uid === uid && one.mobile === mobile)
  if (isKnown || smsCheck?.sent)
    return
  // The remainder is below 900,000, so adding 100,000 gives six digits. User 1 with a number
  // ending in 000001 gets 7919 + 1 = 7920, hence 107920. A check that is already stored keeps its
  // code.
  const code = smsCheck?.code ?? String(100_000 + (uid * 7919 + Number(mobile.slice(-6))) % 900_000)
  // Stored before the refusal, so that the next attempt finds this row and can pass once its sent
  // flag is set.
  if (!smsCheck)
    smsChecks.add({ uid, mobile, code, sent: false })
  throw new Refusal('请先完成短信校验', SMS_VERIFICATION_REQUIRED, code)
}

export function savePassenger(uid: number, change: PassengerChange): void {
  const trainAccount = getRailAccount(uid)
  ensureValidPassenger(change)
  const existingPassengers = ownPassengers(uid)
  // A null id means a new passenger. Other ids are looked up among the user's own passengers, so
  // somebody else's id is refused like one that doesn't exist.
  const editedPassenger = change.id === null ? undefined : existingPassengers.find(({ id }) => id === change.id)
  if (change.id !== null && !editedPassenger)
    throw new Refusal('乘客不存在，请刷新后重试')
  // The edited passenger is left out, or saving them with an unchanged card would clash with
  // themselves.
  const sameCardPassenger = existingPassengers.find(one => one.cardNo === change.cardNo && one.cardType === change.cardType && one !== editedPassenger)
  // A retry after a lost response: the passenger is saved already.
  if (sameCardPassenger && !editedPassenger && isSamePassenger(sameCardPassenger, change))
    return
  if (sameCardPassenger)
    throw new Refusal('该证件号码的乘客已存在')
  if (editedPassenger?.identityVerifyStatus === IDENTITY_VERIFIED && (['name', 'cardNo', 'cardType'] as const).some(field => editedPassenger[field] !== change[field]))
    throw new Refusal('该乘客已通过核验，姓名和证件不可修改')
  if (!editedPassenger && existingPassengers.length >= MAX_PASSENGERS)
    throw new Refusal(`最多可添加${MAX_PASSENGERS}位乘客`)
  // Comes last because it may store an SMS check: a change refused for another reason must leave
  // nothing behind.
  ensureTelephoneVerified(uid, change)
  const { name, cardNo, cardType, passengerType, mobile } = change
  const fields = { name: name.trim(), cardNo, cardType, passengerType, mobile }
  // Only identity cards can be verified online; other documents are checked at a station.
  const identityVerifyStatus = cardType === ID_CARD ? IDENTITY_VERIFIED : 0
  if (editedPassenger)
    railPassengers.change(editedPassenger.id, { ...fields, identityVerifyStatus })
  else
    railPassengers.add({ ...fields, uid, trainAccount, serialNumber: existingPassengers.length + 1, identityVerifyStatus })
}

/** Removes a passenger; does nothing if they were removed already. */
export function removePassenger(uid: number, { name, cardType, cardNo }: Pick<PassengerChange, 'name' | 'cardType' | 'cardNo'>): void {
  const found = ownPassengers(uid).find(one => one.name === name && one.cardType === cardType && one.cardNo === cardNo)
  if (found)
    railPassengers.remove(found.id)
}

/**
 * Links an invented railway account to a user and adds verified passengers with these names. Returns the account's
 * passengers. For seeded data, tests and the `/dev` panel.
 */
export function linkSampleRailAccount(uid: number, names: string[]): FrequentPassenger[] {
  const trainAccount = `mivora${uid}`
  linkRailAccount(uid, trainAccount, 'abcd1234')
  // Rows are added directly, without the checks of savePassenger, so the generated values have to
  // keep the form it asks for. For user 7 the first card number ends in 217X, because 7 * 31 + 0 =
  // 217, and the mobile number in 0700.
  names.forEach((name, at) => railPassengers.add({
    uid,
    trainAccount,
    name,
    passengerType: 1,
    cardType: ID_CARD,
    cardNo: `3301061990${String(10 + at % 3)}1${at % 9}${String(uid * 31 + at).padStart(3, '0').slice(-3)}X`,
    mobile: `1390000${String(uid * 100 + at).padStart(4, '0').slice(-4)}`,
    serialNumber: at + 1,
    identityVerifyStatus: IDENTITY_VERIFIED,
  }))
  return passengersOf(uid)
}
