import { isSigned, sign } from '../world/secret'

const invitation = (groupId: number, inviter: number) => `group ${groupId} ${inviter}`

/** What a member's card of a group carries: nobody can make one for a group that they aren't in. */
export const invitationOf = (groupId: number, inviter: number) => sign(invitation(groupId, inviter))
export const isInvitation = (groupId: number, inviter: number, mark: string) => isSigned(invitation(groupId, inviter), mark)
