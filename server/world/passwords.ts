import type { Stored } from './collection'
import { defineCollection } from './collection'

/** What is stored of a password. The app has already put it through a slow hash, so one more fast hash is enough here. */
export interface Verifier {
  /** For the app's slow hash; every device requests it. */
  salt: string
  pepper: string
  hash: string
}

/** The id is the user's id. */
interface StoredPassword extends Stored, Verifier {}

const storedPasswords = defineCollection<StoredPassword>('logins')
export const passwordVerifierOf = (userId: number) => storedPasswords.get(userId)

export function setPassword(userId: number, verifier: Verifier): void {
  if (storedPasswords.get(userId))
    storedPasswords.change(userId, verifier)
  else
    storedPasswords.add({ id: userId, ...verifier })
}
