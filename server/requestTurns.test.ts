import type { IncomingMessage } from 'node:http'
import { once } from 'node:events'
import { get } from 'node:http'
import fastify from 'fastify'
import { expect, it } from 'vitest'
import { queueAllRequestsFairly } from './requestTurns'

it('answers others between the many requests of one address, and reads JSON in the same turns', async () => {
  const server = fastify({ trustProxy: true })
  queueAllRequestsFairly(server)
  const answered: string[] = []
  server.post('/', async ({ ip }) => void answered.push(ip))
  const send = (address: string) => server.inject({ method: 'POST', url: '/', headers: { 'x-forwarded-for': address }, payload: { telephone: '1' } })
  await server.ready()
  const many = Array.from({ length: 100 }, () => send('10.0.0.1'))
  await send('10.0.0.2')
  expect(answered.length).toBeLessThan(10)
  await Promise.all(many)
  expect(answered).toHaveLength(101)
})

it('answers nobody who leaves a hundred megabytes of responses unread, until the connections close', async () => {
  const server = fastify({ trustProxy: true })
  queueAllRequestsFairly(server)
  let answered = 0
  const text = 'x'.repeat(5_000_000)
  server.get('/', async () => {
    answered++
    return text
  })
  const port = new URL(await server.listen({ port: 0 })).port
  const ask = async (address: string) => {
    const request = get({ port, headers: { 'x-forwarded-for': address } }).on('error', () => {})
    const [response] = await once(request, 'response') as [IncomingMessage]
    return response
  }
  const unread = await Promise.all(Array.from({ length: 40 }, () => ask('10.0.0.1')))
  expect(answered).toBeGreaterThan(15)
  expect(answered).toBeLessThan(25)
  expect((await ask('10.0.0.2')).statusCode).toBe(200)
  unread.forEach(response => response.destroy())
  await expect.poll(async () => (await ask('10.0.0.1')).statusCode).toBe(200)
  await server.close()
})
