import type { Stored } from '../world/collection'
import type { BankCard } from '@/wire/bank'
import { MAX_BANK_CARDS } from '@/wire/bank'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'
import { signText } from '../world/secret'

/**
 * A saved bank card. Of its number only the last four digits are stored, and a hash to notice when the same card is
 * added again.
 */
export interface Card extends Stored {
  uid: number
  bank: string
  last: string
  mark: string
  /** Telephone number that payment codes are sent to */
  telephone: string
  isDefault: boolean
}

/** Banks by the first digits of their card numbers */
const BANKS: Record<string, string> = { 620: '青湖银行', 621: '安和银行', 622: '江南银行', 623: '云栖农商银行', 624: '海岸银行', 625: '长桥银行', 626: '北原银行', 627: '星河银行', 628: '梧桐银行', 629: '远山银行' }
const CARD_NUMBER = /^\d{16,19}$/
const CARD_KIND = '储蓄卡'
/** Payments with cards that end in 0000 fail, to try out refused payments. */
const DECLINED_CARD_DIGITS = '0000'

const cards = defineCollection<Card>('cards')
const cardsOfUser = cards.index(({ uid }) => uid)
export const cardsOf = (uid: number): Readonly<Card>[] => cardsOfUser(uid).sort((one, other) => one.id - other.id)

export const bankOfCardNumber = (number: string): string => CARD_NUMBER.test(number) ? BANKS[number.slice(0, 3)] ?? '' : ''
export const isCardAlwaysDeclined = ({ last }: Readonly<Card>): boolean => last === DECLINED_CARD_DIGITS

const hashOfCard = (number: string) => signText(`card ${number}`)

/** Throws when the card number is invalid or already saved, or the user has as many cards as allowed. */
export function ensureCardCanBeAdded(uid: number, number: string): void {
  if (!bankOfCardNumber(number))
    throw new Refusal('无效银行卡号')
  if (cardsOf(uid).length >= MAX_BANK_CARDS)
    throw new Refusal(`最多可添加${MAX_BANK_CARDS}张银行卡`)
  if (cardsOf(uid).some(({ mark }) => mark === hashOfCard(number)))
    throw new Refusal('该银行卡已添加')
}

export function addBankCard(uid: number, number: string, telephone: string): Readonly<Card> {
  ensureCardCanBeAdded(uid, number)
  return cards.add({ uid, bank: bankOfCardNumber(number), last: number.slice(-4), mark: hashOfCard(number), telephone, isDefault: !cardsOf(uid).length })
}

export function getOwnCard(uid: number, id: number): Readonly<Card> {
  const card = cards.get(id)
  if (card?.uid !== uid)
    throw new Refusal('银行卡不存在')
  return card
}

export function makeCardDefault(uid: number, id: number): void {
  getOwnCard(uid, id)
  cardsOf(uid).forEach(card => cards.change(card.id, { isDefault: card.id === id }))
}

/** Removes a card. If it was the default, the oldest remaining card becomes the default. */
export function deleteCard(uid: number, id: number): void {
  const { isDefault } = getOwnCard(uid, id)
  cards.remove(id)
  const next = cardsOf(uid).at(0)
  if (isDefault && next)
    makeCardDefault(uid, next.id)
}

export const toBankCard = ({ id, bank, last, isDefault }: Readonly<Card>): BankCard =>
  ({ id, bankName: bank, cardTypeName: CARD_KIND, maskedCardNumber: `**** **** **** ${last}`, isDefault })
