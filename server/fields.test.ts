/*
 * Sends malformed or hostile parameters to a running test server as a signed-in user, and compares
 * the message of each response. Rows without a body are sent as GET requests.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestServer } from './testing'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => void (server = await startTestServer()))
afterAll(() => server.close())

/**
 * Valid JSON of 9000 nested arrays, so that the depth limit has to catch it, not the parser.
 */
const deep = `${'['.repeat(9000)}${']'.repeat(9000)}`

it.each([
  ['/message/read', { uid: 3, idList: deep }, '参数有误：idList'],
  ['/message/forward', { content: '你好', receiver: [null] }, '参数有误：receiver'],
  ['/message', { uid: 3, content: '你好', title: deep }, ''],
  ['/imRoomForeshow/addOrUpdateForeshow', { openRoomTime: '2027-03-01 10:00:00', expirationTime: '8640000000000000', foreshowContent: '看海' }, '参数有误：expirationTime'],
  ['/userIdea/initiateIdea', { typeId: 1, content: '你好', imgList: ['/a/%zz'] }, '请求有误'],
  ['/shop/api/product/product/list?sortField=__proto__', undefined, ''],
  ['/shop/api/product/product/list?sortField=hasOwnProperty', undefined, ''],
])('rejects invalid values for %s, or ignores them', async (path, body, message) => {
  // Signing in needs a phone without a token first; its response supplies the token for the
  // second.
  const phone = server.phone((await server.phone().post('/dev/signIn', { userId: 2 })).data.token)
  await phone.enterShop()
  expect(await phone.request(body ? 'POST' : 'GET', path, body)).toMatchObject({ message })
})
