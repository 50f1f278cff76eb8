/*
 * Sends the user's identity to the server and emits `userIs_verify` only after success; a
 * rejection goes to the caller without an event.
 */
import { userAttestationVerify } from '@/api/userAttestation'
import { emitAppEvent } from '@/frame/appEvents'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The server has verified the user's identity. */
    userIs_verify: void
  }
}

export async function verifyIdentity(...[identity]: Parameters<typeof userAttestationVerify>): Promise<void> {
  await userAttestationVerify(identity)
  emitAppEvent('userIs_verify')
}
