import type { Stored } from '../world/collection'
import type { BankCard } from '@/wire/bank'
import { MOST_CARDS } from '@/wire/bank'
import { Refusal } from '../refusal'
import { collection } from '../world/collection'
import { sign } from '../world/secret'

/** A bound card. Its number isn't kept, only its last digits and what tells it from others. */
export interface Card extends Stored {
  uid: number
  bank: string
  last: string
  mark: string
  /** Where the codes for payments go */
  telephone: string
  isDefault: boolean
}

/** By the first digits of their cards */
const BANKS: Record<string, string> = { 620: '青湖银行', 621: '安和银行', 622: '江南银行', 623: '云栖农商银行', 624: '海岸银行', 625: '长桥银行', 626: '北原银行', 627: '星河银行', 628: '梧桐银行', 629: '远山银行' }
const NUMBER = /^\d{16,19}$/
const CARD_KIND = '储蓄卡'
/** Its payments are refused, so that a refusal can be seen. */
const EMPTY = '0000'

const cards = collection<Card>('cards')
const cardsBy = cards.index(({ uid }) => uid)
export const cardsOf = (uid: number): Readonly<Card>[] => cardsBy(uid).sort((one, other) => one.id - other.id)

export const issuerOf = (number: string): string => NUMBER.test(number) ? BANKS[number.slice(0, 3)] ?? '' : ''
export const canPay = ({ last }: Readonly<Card>): boolean => last !== EMPTY

const markOf = (number: string) => sign(`card ${number}`)

/** Whether this card may still come to the others */
export function checkNewCard(uid: number, number: string): void {
  if (!issuerOf(number))
    throw new Refusal('无效银行卡号')
  if (cardsOf(uid).length >= MOST_CARDS)
    throw new Refusal(`最多可添加${MOST_CARDS}张银行卡`)
  if (cardsOf(uid).some(({ mark }) => mark === markOf(number)))
    throw new Refusal('该银行卡已添加')
}

export function bindCard(uid: number, number: string, telephone: string): Readonly<Card> {
  checkNewCard(uid, number)
  return cards.add({ uid, bank: issuerOf(number), last: number.slice(-4), mark: markOf(number), telephone, isDefault: !cardsOf(uid).length })
}

export function cardOf(uid: number, id: number): Readonly<Card> {
  const card = cards.get(id)
  if (card?.uid !== uid)
    throw new Refusal('银行卡不存在')
  return card
}

export function makeDefault(uid: number, id: number): void {
  cardOf(uid, id)
  cardsOf(uid).forEach(card => cards.change(card.id, { isDefault: card.id === id }))
}

/** Where the default card goes, the oldest of the others takes its place. */
export function removeCard(uid: number, id: number): void {
  const { isDefault } = cardOf(uid, id)
  cards.remove(id)
  const next = cardsOf(uid).at(0)
  if (isDefault && next)
    makeDefault(uid, next.id)
}

export const shownCard = ({ id, bank, last, isDefault }: Readonly<Card>): BankCard =>
  ({ id, bankName: bank, cardTypeName: CARD_KIND, maskedCardNumber: `**** **** **** ${last}`, isDefault })
