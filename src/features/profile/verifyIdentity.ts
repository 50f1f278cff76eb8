import { userAttestationVerify } from '@/api/userAttestation'
import { raise } from '@/frame/news'

declare module '@/frame/news' {
  interface News {
    /** The server knows now who the user is. */
    userIs_verify: void
  }
}

export async function verifyIdentity(...[identity]: Parameters<typeof userAttestationVerify>): Promise<void> {
  await userAttestationVerify(identity)
  raise('userIs_verify')
}
