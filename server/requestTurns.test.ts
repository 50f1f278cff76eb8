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
