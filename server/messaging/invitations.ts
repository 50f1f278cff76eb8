import { isValidSignature, signText } from '../world/secret'

const invitationText = (groupId: number, inviter: number) => `group ${groupId} ${inviter}`

/** The signature on a group card, which proves that a member of the group has shared it */
export const signInvitation = (groupId: number, inviter: number) => signText(invitationText(groupId, inviter))
export const isValidInvitation = (groupId: number, inviter: number, mark: string) => isValidSignature(invitationText(groupId, inviter), mark)
