import { partners } from '../world/partners'
import { seededVerifier, telephoneOf } from './people'

/** Whose identity the sister platform has checked */
const CHECKED: Record<string, string> = { KM100001: '11010119900307123X', KM100002: '330106198811020018' }

/** Accounts elsewhere: of a user who has bound it, of one who hasn't, and of somebody who isn't here yet. */
export async function seedPartners(): Promise<void> {
  const accounts: ['kvt' | 'qv', string, string, string, number][] = [
    ['kvt', 'KM100001', '陈雨', telephoneOf(0), 1],
    ['kvt', 'KM100002', '林晓峰', telephoneOf(1), 0],
    ['kvt', 'JX200001', '顾南', '+8613900000001', 0],
    ['qv', 'KM300001', '陈雨', telephoneOf(0), 1],
    ['qv', 'KM300002', '温言', '+8613900000002', 0],
  ]
  const verifier = await seededVerifier()
  accounts.forEach(([platform, username, name, telephone, uid]) =>
    partners.add({ platform, username, name, telephone, uid, verifier, cardNo: CHECKED[username], autoDays: uid ? 180 : 0, convertNum: uid ? 1280 : 0 }))
}
