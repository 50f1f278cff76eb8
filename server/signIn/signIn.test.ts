/*
 * Tests the ways of signing in from end to end: simulated phones send requests to one real server
 * and check its replies. The server starts once and keeps its state from test to test, so
 * accounts, known devices and wrong attempts carry over. The tests therefore work with different
 * telephone numbers, and a new test that locks an account or uses up its codes needs a number of
 * its own. The users that exist from the start have numbers that end in their id, such as 7 for
 * +8613800000007.
 */
import type { Phone, TestServer } from '../testing'
import { createCipheriv } from 'node:crypto'
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { tryParseWithSchema } from '@/common/schema'
import { captchaPuzzle } from '@/wire/captcha'
import { channel } from '../channel'
import { getOrCreateAesKey } from '../settings'
import { startTestServer } from '../testing'

let server: TestServer
/**
 * Set only when the first `describe` block begins. `register` sends its requests through this
 * phone, so it can't be called before that.
 */
let phone: Phone

beforeAll(async () => {
  server = await startTestServer()
})
// Spies on `console.log` or `channel` would otherwise keep counting calls in later tests.
afterEach(() => vi.restoreAllMocks())
afterAll(() => server.close())

/**
 * ECB takes no initialization vector, hence the `null`. The cipher holds back incomplete base64
 * groups until `final`, so the two strings can simply be joined.
 */
const encrypt = (text: string) => {
  const cipher = createCipheriv('aes-128-ecb', getOrCreateAesKey(), null)
  return cipher.update(text, 'utf8', 'base64') + cipher.final('base64')
}

/**
 * The code has to be requested first, because the registration sends it along. The password is
 * hashed together with the telephone number, so a hash made for one number doesn't fit another.
 */
async function register(telephone: string, name: string, password = 'abcd1234') {
  const code = await phone.requestCode('/code/register/', telephone)
  return phone.post('/user/register', { telephone, name, code, password: await phone.hashPassword(telephone, password) })
}

describe('a new account', () => {
  beforeAll(() => {
    phone = server.phone()
  })

  it('signs in by telephone or name with one password, and with the new one after a reset', async () => {
    const { data: { id } } = await register('+8613711110001', '山竹')
    expect(await phone.signIn('+8613711110001', 'abcd1234')).toMatchObject({ code: 200, data: { id, isLogin: true } })
    expect(await phone.signIn('+86山竹', 'abcd1234')).toMatchObject({ data: { id, isLogin: true } })

    // A second phone with a copy of the current token stands for somebody who took over the
    // session.
    const thief = server.phone(phone.token)
    const code = await phone.requestCode('/code/forgot/', '+8613711110001')
    await phone.post('/user/forgot', { telephone: '+8613711110001', code, password: await phone.hashPassword('+8613711110001', 'efgh5678') })
    expect(await phone.signIn('+86山竹', 'abcd1234')).toMatchObject({ code: 500, message: '账号或密码错误' })
    // This has to be checked before the next successful sign-in, which would end the old session
    // anyway and hide whether the reset did.
    expect((await thief.get('/user/getUserInfo')).status).toBe(401)
    expect(await phone.signIn('+86山竹', 'efgh5678')).toMatchObject({ data: { id } })
  })

  it('gets its code from the server\'s terminal where there is no panel', async () => {
    vi.stubEnv('NODE_ENV', 'production')
    const print = vi.spyOn(console, 'log').mockReturnValue()
    // `restoreAllMocks` doesn't reset environment variables, so they are put back here, even if
    // the request fails.
    const code = await phone.requestCode('/code/register/', '+8613711110005').finally(vi.unstubAllEnvs)
    expect(print).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(new RegExp(`${code}.*\\+8613711110005`)))
  })

  it('asks for no second code on the phone that has just reset the password, but for one on other phones', async () => {
    const telephone = '+8613711110004'
    await register(telephone, '莲雾')
    // Gives the account a known device, so that the phones below don't pass as its first one.
    await phone.signIn(telephone, 'abcd1234')
    // The phone app has no cookies, and sends its installation id only on signing in.
    const signIn = async (cid: string) => server.phone().post('/user/login', { telephone, password: await phone.hashPassword(telephone, 'efgh5678'), cid })
    const code = await server.phone().requestCode('/code/forgot/', telephone)
    await server.phone().post('/user/forgot', { telephone, code, password: await phone.hashPassword(telephone, 'efgh5678') })
    // The array's elements are awaited in order, which matters: the first sign-in uses up the
    // recent reset, "another" finds none left, and "this phone" is known by then and needs no
    // reset.
    expect([await signIn('this phone'), await signIn('another'), await signIn('this phone')].map(({ data }) => data.isLogin)).toEqual([true, false, true])
  })

  it('signs in the owner of the telephone number, not a user whose name is that number', async () => {
    // The name of this user is the number that the second tap uses, while the user's own number
    // ends in 0002.
    const { data: { id } } = await register('+8613711110002', '13711110003')
    const tap = async (telephone: string) => phone.post('/user/loginQuick', (await phone.post('/dev/oneTap', { telephone })).data)
    expect((await tap('+8613711110002')).data.id).toBe(id)
    expect(await tap('+8613711110003')).toMatchObject({ code: 500, message: '该手机号未注册' })
  })

  it('needs an unused telephone number', async () => {
    // The refusal comes as early as the request for a code, before any registration is sent.
    await expect(phone.requestCode('/code/register/', '+8613800000001')).rejects.toThrow('该手机号已注册')
  })
})

describe('codes and captchas', () => {
  it('work once, and can\'t be guessed', async () => {
    const guest = server.phone()
    const telephone = '+8613800000007'
    const signIn = (code: string) => guest.post('/user/loginByCode', { telephone, code })
    const code = await guest.requestCode('/code/login/', telephone)
    // One wrong attempt doesn't use up the code, as the next line shows; the successful sign-in
    // does.
    expect(await signIn('x')).toMatchObject({ message: '验证码错误' })
    expect(await signIn(code)).toMatchObject({ code: 200, data: { id: 7 } })
    expect(await signIn(code)).toMatchObject({ message: '验证码已失效，请重新获取' })

    const other = await guest.requestCode('/code/login/', telephone)
    for (let tries = 0; tries < 5; tries++)
      await signIn('x')
    expect((await signIn(other)).code).toBe(500)
    // Even a fresh code is refused, so the lock doesn't depend on the code that was guessed at.
    expect((await signIn(await guest.requestCode('/code/login/', telephone))).message).toMatch('次数过多')

    const { data: puzzle } = await guest.get('/captcha')
    expect(tryParseWithSchema(captchaPuzzle, puzzle), 'both pictures arrive whole').toEqual(puzzle)
    // The gap is never at 0: `drawPuzzle` places it at least 52 + 24 = 76 pixels from the left.
    expect((await guest.post('/captcha/verify', { id: puzzle.id, left: 0 })).code).toBe(500)
    expect((await guest.get(`/code/login/${telephone}?captchaVerifyParam=`)).code).toBe(500)
  })
})

describe('devices', () => {
  it('asks for a code on a new device, and signs out the earlier one', async () => {
    // The spy only watches; the real notification still runs.
    const leaving = vi.spyOn(channel, 'signedInElsewhere')
    const [first, second] = [server.phone(), server.phone()]
    await first.signIn('+8613800000003', 'abcd1234')

    const unfamiliar = await second.signIn('+8613800000003', 'abcd1234')
    // The password was right, but the reply holds only the masked number and no token.
    expect(unfamiliar.data).toEqual({ isLogin: false, telephone: '+86138****0003' })
    expect(unfamiliar.token).toBeUndefined()

    const code = await second.requestCode('/code/login/', '+8613800000003')
    // Browsers share the id "H5", so the server tells this one apart by its cookie. Both sessions
    // are of the same kind, so this one replaces the first.
    second.token = (await second.post('/user/loginByCode', { telephone: '+8613800000003', code, cid: 'H5' })).token!
    expect(leaving).toHaveBeenCalledOnce()
    expect(await first.get('/user/getUserInfo')).toMatchObject({ status: 401, code: 401 })
    expect((await second.get('/user/getUserInfo')).data.id).toBe(3)

    // Losing its session doesn't make a device unknown, so the password is enough here.
    expect((await first.signIn('+8613800000003', 'abcd1234')).data.isLogin).toBe(true)
  })

  it('sends the code to the stored number when the user signs in by name', async () => {
    const [first, second] = [server.phone(), server.phone()]
    await first.signIn('+86孙浩然', 'abcd1234')
    expect((await second.signIn('+86孙浩然', 'abcd1234')).data).toEqual({ isLogin: false, telephone: '+86138****0009' })
    const code = await second.requestCode('/code/login/', '+86孙浩然')
    // The request named only the user, so the number must come from the account.
    expect((await second.get('/dev/codes')).data.at(-1).telephone).toBe('+8613800000009')
    expect((await second.post('/user/loginByCode', { telephone: '+86孙浩然', code })).data.id).toBe(9)
  })

  it('signs out the other devices when the password changes', async () => {
    const [here, lost] = [server.phone(), server.phone()]
    await here.signIn('+8613800000010', 'abcd1234')
    // The kind matters: a second phone session would end the one of `here`, whereas a desktop
    // session exists beside it until the password changes.
    const { data } = await here.post('/dev/signIn', { userId: 10, cid: 'lost', kind: 'desktop' })
    lost.token = data.token
    const passwords = await Promise.all(['abcd1234', 'efgh5678'].map(password => here.hashPassword('+8613800000010', password)))
    expect((await here.request('PATCH', '/user/password', { oldPassword: passwords[0], newPassword: passwords[1] })).code).toBe(200)
    // The session that changed the password is spared; the other one ends.
    expect([(await here.get('/user/getUserInfo')).status, (await lost.get('/user/getUserInfo')).status]).toEqual([200, 401])
  })

  it('tells whether a remembered account can still be used', async () => {
    const here = server.phone()
    await here.signIn('+8613800000004', 'abcd1234')
    // The token stands between two runs of six characters, and the whole is reversed before
    // encryption: `abc` becomes `P0mL2kcba9Yx3bA`.
    const proof = (token: string) => ({ cutEncrypt: encrypt([...`Ab3xY9${token}k2Lm0P`].reverse().join('')) })
    expect((await here.post('/user/switchAccount', proof(here.token))).data.flag).toBe(true)
    expect((await here.post('/user/switchAccount', proof('nothing'))).data.flag).toBe(false)
  })
})

it('locks an account after five wrong passwords or codes, by whichever name it was tried, but not for the owner\'s own device', async () => {
  const [owner, guesser] = [server.phone(), server.phone()]
  await owner.signIn('+8613800000005', 'abcd1234')
  // Three attempts go by name and two by telephone. Neither reaches five alone, so the lock shows
  // that both count towards the same account.
  for (let tries = 0; tries < 5; tries++)
    await guesser.signIn(tries % 2 ? '+8613800000005' : '+86王磊', 'wrong')
  expect((await guesser.signIn('+8613800000005', 'abcd1234')).message).toMatch('次数过多')
  // Attempts on a known device are counted apart from those of strangers.
  expect((await owner.signIn('+8613800000005', 'abcd1234')).data).toMatchObject({ id: 5, isLogin: true })

  const signIn = (phone: Phone, code: string) => phone.post('/user/loginByCode', { telephone: '+8613800000005', code, cid: 'H5' })
  const code = await owner.requestCode('/code/login/', '+8613800000005')
  for (let tries = 0; tries < 5; tries++)
    await signIn(guesser, 'x')
  expect((await signIn(guesser, code)).message).toMatch('次数过多')
  // The same code still works for the owner: neither the guesses nor the refused attempt before
  // have used it up.
  expect((await signIn(owner, code)).data.id).toBe(5)

  // This comes last because it locks the owner's device, too.
  for (let tries = 0; tries < 5; tries++)
    await owner.signIn('+8613800000005', 'wrong')
  expect((await owner.signIn('+8613800000005', 'abcd1234')).message).toMatch('次数过多')
})

it('limits the codes to one telephone, and still sends the owner theirs', async () => {
  const [owner, stranger] = [server.phone(), server.phone()]
  await owner.signIn('+8613800000006', 'abcd1234')
  const ask = (purpose: string) => stranger.requestCode(`/code/${purpose}/`, '+8613800000006')
  // Five requests for each purpose add up to ten, and the eleventh is refused, so both purposes
  // share one limit.
  for (let times = 0; times < 10; times++)
    await ask(times % 2 ? 'login' : 'forgot')
  await expect(ask('login')).rejects.toThrow('操作过于频繁')
  expect(await owner.requestCode('/code/login/', '+8613800000006')).toMatch(/^\d{6}$/)
})

it('creates a user for somebody who comes from the sister platform', async () => {
  const guest = server.phone()
  const telephone = encrypt('13900000001')
  const account = { areaCode: '+86', telephone }
  // An unescaped plus sign in a query would be read as a space, and base64 can contain one, too.
  expect((await guest.get(`/user/userIsExist?areaCode=%2B86&telephone=${encodeURIComponent(telephone)}`)).data.isRegister).toBe(false)

  const code = await guest.requestCode('/code/kvtCode/', '+8613900000001')
  // Differing passwords are refused without using up the code, which the next request sends again.
  expect((await guest.post('/kvt/authCodeLogin', { ...account, code, password: encrypt('one'), mvrxPwd: encrypt('two') })).message).toBe('俩次密码不一致')
  const signedIn = await guest.post('/kvt/authCodeLogin', { ...account, code, password: encrypt('mnop9012'), mvrxPwd: encrypt('mnop9012') })
  guest.token = signedIn.token!
  expect((await guest.get('/kvt/kvtUser')).data.kvtUsername).toBe('JX200001')
  expect((await guest.signIn('+8613900000001', 'mnop9012')).data).toMatchObject({ id: signedIn.data.id, isLogin: true })
  // Signing in with a telephone number that has no partner account creates one.
  for (const [number, code, path] of [['13900000077', 'kvtCode', '/kvt/authCodeLogin'], ['13900000078', 'qvplCode', '/qvplUser/authCodeLogin']]) {
    // The code is requested with the plain number, whereas the sign-in sends it encrypted and
    // without the area code.
    const body = { areaCode: '+86', telephone: encrypt(number), code: await guest.requestCode(`/code/${code}/`, `+86${number}`), password: encrypt('mnop9012'), mvrxPwd: encrypt('mnop9012') }
    expect((await server.phone().post(path, body)).data).toMatchObject({ telephone: `+86${number}`, isLogin: true })
  }
  // The partner account keeps its own password, apart from the one chosen above, and leads to the
  // same user.
  expect((await guest.post('/kvt/authLogin', { telephone: 'JX200001', password: await guest.hashPassword('JX200001', 'abcd1234') })).data.id).toBe(signedIn.data.id)
})
