import type { RailPassenger } from '../world/trains'
import type { FrequentPassenger, PassengerChange } from '@/wire/trains'
import { CARD_TYPES, PASSENGER_TYPES, SMS_CHECK } from '@/wire/trains'
import { Refusal } from '../refusal'
import { users } from '../world/people'
import { railAccounts, railAccountsOf, railPassengers, railPassengersOf, smsChecks } from '../world/trains'

/** The railway account of a user, and the passengers that it knows */

export const accountOf = (uid: number): string | undefined => railAccountsOf(uid)[0]?.trainAccount

const SHORTEST_PASSWORD = 6

export function link(uid: number, trainAccount: string, password: string): void {
  if (!trainAccount.trim() || password.length < SHORTEST_PASSWORD)
    throw new Refusal('用户名或密码错误，请重新输入')
  railAccountsOf(uid).forEach(({ id }) => railAccounts.remove(id))
  railAccounts.add({ uid, trainAccount })
}

function linked(uid: number): string {
  const account = accountOf(uid)
  if (!account)
    throw new Refusal('请先登录12306账号')
  return account
}

/** In the order in which they were added: who is changed keeps his place. */
const own = (uid: number) => railPassengersOf(uid).filter(({ trainAccount }) => trainAccount === accountOf(uid)).sort((one, other) => one.id - other.id)

const show = ({ id, name, passengerType, cardType, cardNo, mobile, serialNumber, identityVerifyStatus }: Readonly<RailPassenger>): FrequentPassenger => ({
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

export const passengersOf = (uid: number): FrequentPassenger[] => own(uid).map(show)

const MOST = 30
const ID_CARD = 1

function check({ name, cardNo, cardType, passengerType, mobile }: PassengerChange): void {
  if (!name.trim())
    throw new Refusal('请填写乘客姓名')
  const isKnown = PASSENGER_TYPES[passengerType - 1] && CARD_TYPES.some(({ id }) => id === cardType)
  if (!isKnown || !(cardType === ID_CARD ? /^\d{17}[\dX]$/i : /^[\dA-Z]{7,12}$/i).test(cardNo))
    throw new Refusal('证件号码有误，请核对后重新填写')
  if (!/^1\d{10}$/.test(mobile))
    throw new Refusal('手机号有误，请核对后重新填写')
}

const isSame = (one: Omit<PassengerChange, 'id'>, other: Omit<PassengerChange, 'id'>) =>
  (['name', 'cardNo', 'cardType', 'passengerType', 'mobile'] as const).every(field => one[field] === other[field])

/** The railway asks each telephone once whether it belongs to the passenger. The user's own is known. */
function checkTelephone(uid: number, change: PassengerChange): void {
  const { mobile } = change
  const isKnown = users.get(uid)?.telephone.replace('+86', '') === mobile || own(uid).some(one => one.mobile === mobile)
  const asked = smsChecks.all().find(one => one.uid === uid && one.mobile === mobile)
  if (isKnown || asked?.sent)
    return
  const code = asked?.code ?? String(100_000 + (uid * 7919 + Number(mobile.slice(-6))) % 900_000)
  if (!asked)
    smsChecks.add({ uid, mobile, code, sent: false })
  throw new Refusal('请先完成短信校验', SMS_CHECK, code)
}

export function savePassenger(uid: number, change: PassengerChange): void {
  const trainAccount = linked(uid)
  check(change)
  const known = own(uid)
  const old = change.id === null ? undefined : known.find(({ id }) => id === change.id)
  if (change.id !== null && !old)
    throw new Refusal('乘客不存在，请刷新后重试')
  const twin = known.find(one => one.cardNo === change.cardNo && one.cardType === change.cardType && one !== old)
  // The first answer was lost.
  if (twin && !old && isSame(twin, change))
    return
  if (twin)
    throw new Refusal('该证件号码的乘客已存在')
  if (old?.identityVerifyStatus === 1 && (['name', 'cardNo', 'cardType'] as const).some(field => old[field] !== change[field]))
    throw new Refusal('该乘客已通过核验，姓名和证件不可修改')
  if (!old && known.length >= MOST)
    throw new Refusal(`最多可添加${MOST}位乘客`)
  checkTelephone(uid, change)
  const { name, cardNo, cardType, passengerType, mobile } = change
  const fields = { name: name.trim(), cardNo, cardType, passengerType, mobile }
  // Other documents are looked at in a station.
  const identityVerifyStatus = cardType === ID_CARD ? 1 : 0
  if (old)
    railPassengers.change(old.id, { ...fields, identityVerifyStatus })
  else
    railPassengers.add({ ...fields, uid, trainAccount, serialNumber: known.length + 1, identityVerifyStatus })
}

/** Who isn't there any more was removed before. */
export function removePassenger(uid: number, { name, cardType, cardNo }: Pick<PassengerChange, 'name' | 'cardType' | 'cardNo'>): void {
  const found = own(uid).find(one => one.name === name && one.cardType === cardType && one.cardNo === cardNo)
  if (found)
    railPassengers.remove(found.id)
}

/** A linked account whose passengers the railway knows, for trying things out */
export function addAccount(uid: number, names: string[]): FrequentPassenger[] {
  const trainAccount = `mivora${uid}`
  link(uid, trainAccount, 'abcd1234')
  names.forEach((name, at) => railPassengers.add({
    uid,
    trainAccount,
    name,
    passengerType: 1,
    cardType: ID_CARD,
    cardNo: `3301061990${String(10 + at % 3)}1${at % 9}${String(uid * 31 + at).padStart(3, '0').slice(-3)}X`,
    mobile: `1390000${String(uid * 100 + at).padStart(4, '0').slice(-4)}`,
    serialNumber: at + 1,
    identityVerifyStatus: 1,
  }))
  return passengersOf(uid)
}
