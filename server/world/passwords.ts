import type { Stored } from './collection'
import { defineCollection } from './collection'

/** What is stored of a password. The app has already put it through a slow hash, so one more fast hash is enough here. */
export interface PasswordVerifier {
  /** The salt of the slow hash. The app requests it before each sign-in. */
  salt: string
  pepper: string
  hash: string
}

/** A user's password. The id is the user's id. */
interface StoredPassword extends Stored, PasswordVerifier {}

const storedPasswords = defineCollection<StoredPassword>('logins')
export const findPasswordVerifier = (userId: number) => storedPasswords.get(userId)

export function setPassword(userId: number, verifier: PasswordVerifier): void {
  if (storedPasswords.get(userId))
    storedPasswords.change(userId, verifier)
  else
    storedPasswords.add({ id: userId, ...verifier })
}
