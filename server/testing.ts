import type { FastifyInstance } from 'fastify'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { transformPassword } from '@/common/account/password'
import { startServer } from './server'

interface Reply<T> { status: number, code: number, message: string, data: T, token?: string }

export interface TestServer {
  world: string
  origin(): string
  /** Ends and starts again on the same world */
  restart(): Promise<void>
  end(): Promise<void>
  phone(token?: string): Phone
}

/** An app without a screen. Each has its own cookies, as another browser has. */
export class Phone {
  private cookie = ''
  /** For the shop, which sees no token */
  private ticket = ''

  constructor(private readonly origin: () => string, public token = '') {}

  async ask<T = any>(method: string, path: string, body?: object): Promise<Reply<T>> {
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

  get = <T = any>(path: string) => this.ask<T>('GET', path)
  post = <T = any>(path: string, body: object = {}) => this.ask<T>('POST', path, body)

  /** From now on the shop knows who asks. */
  async enterShop(): Promise<void> {
    this.ticket = (await this.get('/shopTicket')).data.ticket
  }

  /** The password as it travels */
  async sealed(account: string, password: string): Promise<string> {
    const { data } = await this.get(`/user/salt?account=${encodeURIComponent(account)}`)
    return transformPassword(password, data)
  }

  async signIn(account: string, password: string) {
    const reply = await this.post('/user/login', { telephone: account, password: await this.sealed(account, password), cid: 'H5' })
    this.token = reply.token ?? this.token
    return reply
  }

  /** Passes the captcha and reads the code that the telephone gets. */
  async code(path: string, telephone: string): Promise<string> {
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
    async end() {
      await server.close()
      rmSync(world, { recursive: true })
    },
    phone: token => new Phone(origin, token),
  }
}
