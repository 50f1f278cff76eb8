import type { LookupFunction } from 'node:net'
import { Buffer } from 'node:buffer'
import { lookup } from 'node:dns'
import { request as plain } from 'node:http'
import { request as secure } from 'node:https'
import { BlockList, isIP } from 'node:net'
import process from 'node:process'
import { Refusal } from '../refusal'

/** Marks what a user's webhook makes the server ask: it may lead back here, but not to the panel. */
export const FROM_WEBHOOK = 'x-from-webhook'

const PATIENCE_MS = 10_000
const LONGEST_ANSWER = 64 * 1024

const inside = new BlockList()
for (const [net, bits] of [['0.0.0.0', 8], ['10.0.0.0', 8], ['100.64.0.0', 10], ['127.0.0.0', 8], ['169.254.0.0', 16], ['172.16.0.0', 12], ['192.0.0.0', 24], ['192.168.0.0', 16], ['198.18.0.0', 15], ['224.0.0.0', 3]] as const)
  inside.addSubnet(net, bits)
for (const [net, bits] of [['::', 127], ['64:ff9b::', 96], ['fc00::', 7], ['fe80::', 10], ['ff00::', 8]] as const)
  inside.addSubnet(net, bits, 'ipv6')

/** Whether an address leads into the server's own network. An IPv4 address may come in IPv6 clothes. */
export function isInside(address: string): boolean {
  return inside.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4')
}

/** Whoever works on a webhook has it on the own machine. */
const staysOutside = () => process.env.NODE_ENV === 'production'

/** Judges the very address that is connected to, so that a name can't lead elsewhere a moment later. */
const lookupOutside: LookupFunction = (host, options, done) => {
  lookup(host, { ...options, all: true }, (error, found) => {
    const isBad = !error && staysOutside() && found.some(({ address }) => isInside(address))
    if (error || isBad)
      return done(error ?? new Error(`${host} leads inside`), '', 0)
    options.all ? done(null, found) : done(null, found[0].address, found[0].family)
  })
}

/** Posts JSON to an address that somebody else has chosen, and answers what it says. Follows no redirection. */
export function postToWebhook(address: string, body: object): Promise<string> {
  const url = URL.canParse(address) ? new URL(address) : undefined
  const host = url?.hostname.replace(/^\[|\]$/g, '') ?? ''
  if (!url || !['http:', 'https:'].includes(url.protocol) || (isIP(host) && staysOutside() && isInside(host)))
    throw new Refusal('webhook地址不正确')
  const text = JSON.stringify(body)
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Refusal('webhook没有响应'))
    const asked = (url.protocol === 'https:' ? secure : plain)(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json', [FROM_WEBHOOK]: '1', 'content-length': Buffer.byteLength(text) },
      // A line that is open already would be used without a look at where it leads.
      agent: false,
      lookup: lookupOutside,
      signal: AbortSignal.timeout(PATIENCE_MS),
    }, (reply) => {
      let answer = ''
      reply.setEncoding('utf8')
      reply.on('data', (part) => {
        answer += part
        if (answer.length > LONGEST_ANSWER)
          reply.destroy(new Error('too long'))
      })
      reply.on('end', () => reply.statusCode! < 300 ? resolve(answer) : fail())
      reply.on('error', fail)
    })
    asked.on('error', fail)
    asked.end(text)
  })
}
