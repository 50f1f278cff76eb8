import type { Identity, OF_PARTNER, TYPED } from '@/wire/userAttestation'
import { flag, record } from '@/common/read'
import { identity, partnerIdentity } from '@/wire/userAttestation'
import { ajax } from './client'

/** A name and a number travel in bodies only: addresses are written down on the way. */
const post = (url: string, data: object = {}) => ajax({ url, method: 'POST', data, isJson: true, needToken: true })

export const userIsVerify = () => ajax({ reads: record({ flag }), url: '/userAttestation/userIsVerify', method: 'POST', isJson: true, needToken: true })
export const getUserAttestationInfo = () => ajax({ reads: identity, url: '/userAttestation/userAttestationInfo', needToken: true, mayBeEmpty: true })
export const getKvtUserAttestationInfo = () => ajax({ reads: partnerIdentity, url: '/userAttestation/getKvtUserAttestationInfo', needToken: true, mayBeEmpty: true })
export const userAttestationVerify = (identity: Required<Identity> & { isKvtVerify: typeof OF_PARTNER | typeof TYPED }) => post('/userAttestation/verify', identity)
