import { isNativeApp } from './platform'

/** Posts JSON to a third-party URL without cookies or other user data. */
export async function postJsonToExternalUrl(address: string, data: object): Promise<unknown> {
  const headers = { 'Content-Type': 'application/json' }
  if (isNativeApp) {
    const { CapacitorHttp } = await import('@capacitor/core')
    const reply = await CapacitorHttp.post({ url: address, headers, data, connectTimeout: 10_000, readTimeout: 30_000 })
    return reply.data
  }
  const reply = await fetch(address, { method: 'POST', credentials: 'omit', referrerPolicy: 'no-referrer', headers, body: JSON.stringify(data) })
  return reply.json()
}
