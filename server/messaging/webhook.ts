import type { LookupFunction } from 'node:net'
import { Buffer } from 'node:buffer'
import { lookup } from 'node:dns'
import { request as plain } from 'node:http'
import { request as secure } from 'node:https'
import { BlockList, isIP } from 'node:net'
import process from 'node:process'
import { Refusal } from '../refusal'

/**
 * A header of all requests to webhooks. If a webhook's address leads back to this server, `/dev` rejects such requests.
 */
export const FROM_WEBHOOK_HEADER = 'x-from-webhook'

const TIMEOUT_MS = 10_000
const MAX_RESPONSE_LENGTH = 64 * 1024

const privateNetworks = new BlockList()
for (const [net, bits] of [['0.0.0.0', 8], ['10.0.0.0', 8], ['100.64.0.0', 10], ['127.0.0.0', 8], ['169.254.0.0', 16], ['172.16.0.0', 12], ['192.0.0.0', 24], ['192.168.0.0', 16], ['198.18.0.0', 15], ['224.0.0.0', 3]] as const)
  privateNetworks.addSubnet(net, bits)
for (const [net, bits] of [['::', 127], ['64:ff9b::', 96], ['fc00::', 7], ['fe80::', 10], ['ff00::', 8]] as const)
  privateNetworks.addSubnet(net, bits, 'ipv6')

/** Whether an address belongs to a private network, also as an IPv4 address in IPv6 notation */
export function isPrivateAddress(address: string): boolean {
  return privateNetworks.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4')
}

/** Webhooks may use private addresses only during development, when they run on the developer's own machine. */
const blocksPrivateAddresses = () => process.env.NODE_ENV === 'production'

/** Checks the address that the connection will use: a host name checked earlier could resolve differently by now. */
const lookupPublicAddress: LookupFunction = (host, options, done) => {
  lookup(host, { ...options, all: true }, (error, addresses) => {
    const isBad = !error && blocksPrivateAddresses() && addresses.some(({ address }) => isPrivateAddress(address))
    if (error || isBad)
      return done(error ?? new Error(`${host} leads inside`), '', 0)
    options.all ? done(null, addresses) : done(null, addresses[0].address, addresses[0].family)
  })
}

/**
 * Posts JSON to a webhook's address, which a user has entered, and returns the response text. Doesn't follow redirects.
 * Throws when the address isn't allowed or doesn't respond.
 */
export function fetchWebhookResponse(address: string, body: object): Promise<string> {
  const url = URL.canParse(address) ? new URL(address) : undefined
  const host = url?.hostname.replace(/^\[|\]$/g, '') ?? ''
  if (!url || !['http:', 'https:'].includes(url.protocol) || (isIP(host) && blocksPrivateAddresses() && isPrivateAddress(host)))
    throw new Refusal('webhook地址不正确')
  const text = JSON.stringify(body)
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Refusal('webhook没有响应'))
    const request = (url.protocol === 'https:' ? secure : plain)(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json', [FROM_WEBHOOK_HEADER]: '1', 'content-length': Buffer.byteLength(text) },
      // A reused connection would skip the address check in `lookupPublicAddress`.
      agent: false,
      lookup: lookupPublicAddress,
      signal: AbortSignal.timeout(TIMEOUT_MS),
    }, (reply) => {
      let answer = ''
      reply.setEncoding('utf8')
      reply.on('data', (part) => {
        answer += part
        if (answer.length > MAX_RESPONSE_LENGTH)
          reply.destroy(new Error('too long'))
      })
      reply.on('end', () => reply.statusCode! < 300 ? resolve(answer) : fail())
      reply.on('error', fail)
    })
    request.on('error', fail)
    request.end(text)
  })
}
