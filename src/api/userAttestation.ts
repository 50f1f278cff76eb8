/*
 * Asks whether the user's identity is verified, reads the identity details held for the user, and
 * submits them for verification.
 */
import type { ENTERED_BY_USER, FROM_PARTNER, Identity } from '@/wire/userAttestation'
import { flag, record } from '@/common/schema'
import { identity, partnerIdentity } from '@/wire/userAttestation'
import { ajax } from './client'

/** Names and document numbers are sent only in request bodies, because URLs may be logged. */
const post = (url: string, data: object = {}) => ajax({ url, method: 'POST', data, isJson: true, needToken: true })

export const userIsVerify = () => ajax({ reads: record({ flag }), url: '/userAttestation/userIsVerify', method: 'POST', isJson: true, needToken: true })
/**
 * `mayBeEmpty` accepts a reply without an identity, so callers must handle missing data.
 */
export const getUserAttestationInfo = () => ajax({ reads: identity, url: '/userAttestation/userAttestationInfo', needToken: true, mayBeEmpty: true })
export const getKvtUserAttestationInfo = () => ajax({ reads: partnerIdentity, url: '/userAttestation/getKvtUserAttestationInfo', needToken: true, mayBeEmpty: true })
/**
 * The form needs all fields of `Identity`, even optional ones, and `isKvtVerify` tells which of
 * two sources they come from.
 */
export const userAttestationVerify = (form: Required<Identity> & { isKvtVerify: typeof FROM_PARTNER | typeof ENTERED_BY_USER }) => post('/userAttestation/verify', form)
