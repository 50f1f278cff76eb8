import type { Stored } from './collection'
import { collection } from './collection'

/** What is kept of a password. The app sends its slow transform, so one more fast hash is enough here. */
export interface Verifier {
  /** For the transform; every device asks for it. */
  salt: string
  pepper: string
  hash: string
}

/** The id is the user's. */
interface Login extends Stored, Verifier {}

const logins = collection<Login>('logins')
export const loginOf = (userId: number) => logins.get(userId)

export function setPassword(userId: number, verifier: Verifier): void {
  if (logins.get(userId))
    logins.change(userId, verifier)
  else
    logins.add({ id: userId, ...verifier })
}
