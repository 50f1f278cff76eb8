/*
 * Rejects every attempt to open a database with an error.
 */
import type { Database } from './engine'

export async function open(_userId: number): Promise<Database> {
  throw new Error('The phone form is on its way')
}
