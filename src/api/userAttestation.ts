import type { Identity, OF_PARTNER, PartnerIdentity, TYPED } from '@/wire/userAttestation'
import { ajax } from './client'

/** A name and a number travel in bodies only: addresses are written down on the way. */
const post = <T>(url: string, data: object = {}) => ajax<T>({ url, method: 'POST', data, isJson: true, needToken: true })

export const userIsVerify = () => post<{ flag: boolean | 0 | 1 }>('/userAttestation/userIsVerify')
export const getUserAttestationInfo = () => ajax<Identity | undefined>({ url: '/userAttestation/userAttestationInfo', needToken: true, mayBeEmpty: true })
export const getKvtUserAttestationInfo = () => ajax<PartnerIdentity | undefined>({ url: '/userAttestation/getKvtUserAttestationInfo', needToken: true, mayBeEmpty: true })
export const userAttestationVerify = (identity: Required<Identity> & { isKvtVerify: typeof OF_PARTNER | typeof TYPED }) => post('/userAttestation/verify', identity)
