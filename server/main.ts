import type { AddressInfo } from 'node:net'
import process from 'node:process'
import { SEEDED_PAY_PASSWORD } from './bank/payPassword'
import { MAIN_USERS, SEEDED_PASSWORD } from './seed/people'
import { startServer } from './server'
import { users } from './world/people'

const DEFAULT_PORT = 8080

const { PORT, WORLD, DIST, LIVE, NODE_ENV } = process.env
const port = Number(PORT || DEFAULT_PORT)
const development = NODE_ENV !== 'production'

async function start() {
  const server = await startServer({ port, world: WORLD || `world/${port}`, dist: DIST, development, live: !!LIVE })
  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.once(signal, () => server.close().then(() => process.exit(0)))
  // When another process has started this server, reports its address there, and exits when that process ends.
  process.send?.({ origin: `http://localhost:${(server.server.address() as AddressInfo).port}` })
  process.once('disconnect', () => process.exit())

  console.log(`\n  Mivora      http://localhost:${port}`)
  if (!development)
    return
  const people = users.all().slice(0, MAIN_USERS.length).filter(user => user.telephone)
  console.log(`  开发面板    http://localhost:${port}/dev  （验证码、钱包）

  ${people.map(({ telephone, name }) => `${telephone.slice(3)}  ${name}`).join('\n  ')}

  以上账号的密码都是 ${SEEDED_PASSWORD}，二级密码（支付工分）都是 ${SEEDED_PAY_PASSWORD}。第二个人可以同时在 http://127.0.0.1:${port} 登录。
`)
}

start().catch((error) => {
  // With `WORLD`, a server on another port would take the data away from the one that may be running already.
  const advice = WORLD ? '，可能服务器已经在运行' : `，请换一个：PORT=${port + 1} npm start`
  console.error(error.code === 'EADDRINUSE' ? `端口 ${port} 已被占用${advice}` : error)
  process.exit(1)
})
