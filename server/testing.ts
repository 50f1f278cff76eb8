import type { FastifyInstance } from 'fastify'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { hashWithSalt } from '@/common/account/hashPassword'
import { startServer } from './server'

interface Reply<T> { status: number, code: number, message: string, data: T, token?: string }

export interface TestServer {
  world: string
  origin(): string
  /** Stops the server and starts it again with the same data. */
  restart(): Promise<void>
  close(): Promise<void>
  phone(token?: string): Phone
}

/** Sends requests like one phone with the app, with its own cookies and sign-in. */
export class Phone {
  private cookie = ''
  /** The ticket that identifies the user to the shop, which doesn't accept the access token */
  private ticket = ''

  constructor(private readonly origin: () => string, public token = '') {}

  async request<T = any>(method: string, path: string, body?: object): Promise<Reply<T>> {
    const reply = await fetch(this.origin() + path, {
      method,
      headers: {
        'access-token': this.token,
        'x-app-version': '1',
        'x-user-ticket': this.ticket,
        ...path.startsWith('/inner/file/upload/') && { authorization: this.token },
        'cookie': this.cookie,
        ...body && !(body instanceof FormData) && { 'content-type': 'application/json' },
      },
      body: body && (body instanceof FormData ? body : JSON.stringify(body)),
    })
    this.cookie = reply.headers.get('set-cookie')?.split(';')[0] ?? this.cookie
    return { status: reply.status, ...await reply.json() }
  }

  get = <T = any>(path: string) => this.request<T>('GET', path)
  post = <T = any>(path: string, body: object = {}) => this.request<T>('POST', path, body)

  /** Gets the ticket for requests to the shop. */
  async enterShop(): Promise<void> {
    this.ticket = (await this.get('/shopTicket')).data.ticket
  }

  /** Hashes a password as the app does before sending it. */
  async hashPassword(account: string, password: string): Promise<string> {
    const { data } = await this.get(`/user/salt?account=${encodeURIComponent(account)}`)
    return hashWithSalt(password, data)
  }

  async signIn(account: string, password: string) {
    const reply = await this.post('/user/login', { telephone: account, password: await this.hashPassword(account, password), cid: 'H5' })
    this.token = reply.token ?? this.token
    return reply
  }

  /** Solves a captcha, requests a code, and returns the code that was sent. */
  async requestCode(path: string, telephone: string): Promise<string> {
    const { data: puzzle } = await this.get('/captcha')
    const { data: { left } } = await this.get(`/dev/captcha?id=${puzzle.id}`)
    const { data: { captchaVerifyParam } } = await this.post('/captcha/verify', { id: puzzle.id, left })
    const sent = await this.get(`${path}${encodeURIComponent(telephone)}?captchaVerifyParam=${captchaVerifyParam}`)
    if (sent.code !== 200)
      throw new Error(sent.message)
    return (await this.get('/dev/codes')).data.at(-1).code
  }
}

export async function startTestServer(): Promise<TestServer> {
  const world = mkdtempSync(join(tmpdir(), 'world-'))
  let server: FastifyInstance
  const start = async () => {
    server = await startServer({ port: 0, world, dist: 'public', development: true })
  }
  await start()
  const origin = () => `http://localhost:${(server.server.address() as { port: number }).port}`
  return {
    world,
    origin,
    async restart() {
      await server.close()
      await start()
    },
    async close() {
      await server.close()
      rmSync(world, { recursive: true })
    },
    phone: token => new Phone(origin, token),
  }
}
