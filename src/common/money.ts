import Big from 'big.js'
import { money_text } from './texts/wordLists'

/** Whether a message mentions money, so that the chat shows a fraud warning. */
export function get_money(text = ''): boolean {
  return money_text().some(word => text.includes(word))
}

/** Formats an amount with two decimals; "0.00" for invalid values. */
export function price(sum: number | string | null | undefined): string {
  return new Big(Number.isFinite(Number(sum)) ? sum || 0 : 0).toFixed(2)
}
