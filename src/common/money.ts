import Big from 'big.js'
import { money_text } from './texts/words'

/** Whether a message speaks of money, so that the chat warns of fraud under it. */
export function get_money(text = ''): boolean {
  return money_text().some(word => text.includes(word))
}

/** A sum as people read it, exact to the cent; "0.00" for what is no sum. */
export function price(sum: number | string | null | undefined): string {
  return new Big(Number.isFinite(Number(sum)) ? sum || 0 : 0).toFixed(2)
}
