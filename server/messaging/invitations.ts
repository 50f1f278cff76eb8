import { isValidSignature, signText } from '../world/secret'

const invitationText = (groupId: number, inviter: number) => `group ${groupId} ${inviter}`

/** Returns the signature of an invitation to a group, which proves that this member has shared it. */
export const signGroupInvitation = (groupId: number, inviter: number) => signText(invitationText(groupId, inviter))
export const isValidGroupInvitationSignature = (groupId: number, inviter: number, signature: string) => isValidSignature(invitationText(groupId, inviter), signature)
