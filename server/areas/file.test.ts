/*
 * Exercises uploads and downloads over HTTP against one running server: who may write where, pixel
 * limits, drawn pictures, signed uploads, a full disk and cleaning up. The tests share that server
 * and its stored files, so files uploaded by earlier tests are still there in later ones. Most
 * uploads go through a form builder, and many use a bare picture header whose claimed size can be
 * chosen freely.
 */
import type { Phone, TestServer } from '../testing'
import { Buffer } from 'node:buffer'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { disk } from '../files/diskSpace'
import * as store from '../files/store'
import { startTestServer } from '../testing'

let server: TestServer
/**
 * Both stay undefined until `beforeAll` signs them in: chen is user 1, lin is user 2.
 */
let [chen, lin]: Phone[] = []

beforeAll(async () => {
  server = await startTestServer()
  // The semicolon at the end is needed: without it, the bracket that begins the next line would be
  // read as an index on `token`.
  const signedIn = async (userId: number) => server.phone((await server.phone().post('/dev/signIn', { userId })).data.token);
  [chen, lin] = [await signedIn(1), await signedIn(2)]
})
afterAll(() => server.close())

/**
 * Appends the extra fields before the file, because the server checks a signed upload with only
 * those fields that arrive ahead of the file.
 */
function form(content: BlobPart, type = 'image/png', fields: Record<string, string> = {}, name = 'file'): FormData {
  const body = new FormData()
  Object.entries(fields).forEach(([key, value]) => body.append(key, value))
  body.append(name, new Blob([content], { type }), 'a.png')
  return body
}

/** A tiny PNG that claims a huge size in pixels */
function bomb(width: number, height: number): Buffer<ArrayBuffer> {
  const head = Buffer.from('89504e470d0a1a0a0000000d49484452000000000000000008060000000000000000000000', 'hex')
  // A PNG holds its width and height as big-endian 32-bit numbers at bytes 16 and 20, so
  // overwriting them changes the claimed size without adding any pixels.
  head.writeUInt32BE(width, 16)
  head.writeUInt32BE(height, 20)
  return head
}

const read = async (url: string) => {
  const reply = await fetch(url)
  return { text: await reply.text(), headers: reply.headers }
}

it('accepts pictures only from users who may change them', async () => {
  // Each row holds the uploader, the path and whether the upload must succeed. The rows run in
  // order, so lin tries note.png when chen has already stored a file of that name.
  const allowed: [Phone, string, boolean][] = [
    [chen, 'user-icon/1', true],
    [chen, 'user-icon/2', false],
    [lin, 'group-icon/1', true],
    [chen, 'group-icon/3', false],
    [chen, 'chat-space/note.png', true],
    [lin, 'chat-space/note.png', false],
    [chen, 'chat-space/..%2F..%2Fjournal.jsonl', true],
    [chen, 'emoticon-item/1', false],
    [chen, 'chat-space/drawn-sea-1.png', false],
  ]
  for (const [phone, path, may] of allowed)
    expect([path, (await phone.post(`/file/${path}`, form(bomb(64, 64)))).code === 200]).toEqual([path, may])
  // The text after the header marks this upload. User 1's avatar was already stored by the first
  // row, so finding "new" at the end proves that the second upload replaced it.
  const { data } = await chen.post('/file/user-icon/1', form(new Blob([bomb(64, 64), 'new'])))
  expect((await read(data.url)).text).toMatch(/new$/)
})

it('redraws a group\'s picture when a member\'s avatar changes, and notifies the group', async () => {
  const drawn = async () => (await fetch(`${server.origin()}/file/group-icon/5`)).headers.get('etag')
  const before = await drawn()
  // Uploads a complete picture from the server as the new avatar, because the bare header from
  // `bomb` contains no pixels that could be drawn into the group's picture.
  const sent = await (await fetch(`${server.origin()}/file/user-icon/3`)).blob()
  await chen.post('/file/user-icon/1', form(sent))
  expect(await drawn()).not.toBe(before)
  // Lin uploaded nothing here, and learns of the change from a packet that names the group, not
  // chen, as its sender.
  const told = (await lin.get('/message/lookup/offlineNew')).data.actionMessageList
  expect(told).toContainEqual(expect.objectContaining({ action: '306', sender: '5' }))
})

it('rejects pictures with too many pixels, whatever type they claim to have', async () => {
  const jpeg = Buffer.from('ffd8ffe000040000ffffc0001108ffffffff03', 'hex')
  // An empty message means success. 4000 × 3000 is 12 million pixels, which passes in the chat
  // bucket but not as an avatar, while 640 × 640, about 0.4 million, passes as one. Claiming
  // text/plain doesn't get an avatar around the limit, but a chat file sent as
  // application/octet-stream is stored whatever its size in pixels.
  const cases: [path: string, content: Buffer<ArrayBuffer>, type: string, message: string][] = [
    ['chat-space/a.png', bomb(16_000, 16_000), 'image/png', '图片尺寸过大'],
    ['chat-space/a.jpg', jpeg, 'image/jpeg', '图片尺寸过大'],
    ['chat-space/b.png', bomb(4000, 3000), 'image/png', ''],
    ['user-icon/1', bomb(4000, 3000), 'image/png', '图片尺寸过大'],
    ['user-icon/1', bomb(4000, 3000), 'text/plain', '图片尺寸过大'],
    ['user-icon/1', bomb(640, 640), 'image/png', ''],
    ['user-icon/1', Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>'), 'image/svg+xml', '请选择图片'],
    ['user-icon/1', Buffer.from('ID3'), 'audio/x"/><image href="/etc/passwd', '请选择图片'],
    ['chat-space/photo.png', bomb(16_000, 16_000), 'application/octet-stream', ''],
  ]
  for (const [path, content, type, message] of cases)
    expect([path, type, (await chen.post(`/file/${path}`, form(content, type))).message]).toEqual([path, type, message])
  // A picture with too many pixels can be sent as a file and downloaded, but no page displays it.
  const ask = async (accept: string) => (await fetch(`${server.origin()}/file/chat-space/photo.png`, { headers: { accept } })).status
  // The second header names image types, as browsers do when they load a picture for a page, and
  // gets 404; the general one gets the file.
  expect([await ask('*/*'), await ask('image/avif,image/webp,*/*;q=0.8')]).toEqual([200, 404])
})

it('returns URLs with the proxy\'s address', async () => {
  // Calls `fetch` directly to set the forwarding headers that a proxy would add. The returned URL
  // must use their protocol and host instead of the test server's own origin.
  const reply = await fetch(`${server.origin()}/file/user-icon/1`, {
    method: 'POST',
    headers: { 'access-token': chen.token, 'x-forwarded-proto': 'https', 'x-forwarded-host': 'mivora.example' },
    body: form(bomb(64, 64)),
  })
  expect((await reply.json()).data.url).toBe('https://mivora.example/file/user-icon/1')
})

it('draws a picture for users without one, and sends it again only after a change', async () => {
  const ask = (name: string, tag = '') => fetch(`${server.origin()}/file/${name}`, { headers: { 'if-none-match': tag } })
  for (const name of ['user-icon/3', 'group-icon/2', 'emoticon-logo/1', 'micro-server-icon/1', 'moment-space/drawn-sea-1.png']) {
    const first = await ask(name)
    expect([name, first.status, first.headers.get('content-type')]).toEqual([name, 200, 'image/png'])
    // Sending back the tag just received must give 304, which shows that the tag stays the same
    // while nothing changes.
    expect((await ask(name, first.headers.get('etag')!)).status).toBe(304)
  }
  expect((await ask('moment-space/drawn-nothing-1.png')).status).toBe(404)
  // Every ordinary JavaScript object inherits these two names, so they must not be mistaken for
  // existing buckets.
  expect([(await ask('constructor/1')).status, (await ask('__proto__/x')).status]).toEqual([404, 404])
})

it('accepts a signed upload only for the file in the signature', async () => {
  const { data: { host, parameters } } = await chen.get('/file/upload/sign?bucket=chat-space&name=signed.png')
  const path = new URL(host).pathname
  // This phone has no token: the signed parameters alone permit the upload.
  const sent = await server.phone().post(path, form('signed', 'image/png', parameters))
  expect((await read(sent.data.url)).text).toBe('signed')
  // Changes the file name within the policy but keeps the old signature, which no longer matches
  // the text.
  const forged = { ...parameters, policy: parameters.policy.replace('signed.png', 'other.png') }
  expect((await server.phone().post(path, form('x', 'image/png', forged))).code).toBe(500)
  // Lin can't get a signature for the name under which chen's file is now stored.
  expect((await lin.get('/file/upload/sign?bucket=chat-space&name=signed.png')).code).toBe(500)
})

it('stores nothing of an upload without a valid signature', async () => {
  // The spy counts calls but still runs the real function. The ordinary upload at the end must be
  // counted once, which proves that the spy sees the server's calls and that the zero before it
  // means something.
  const saveUploadToTempFile = vi.spyOn(store, 'saveUploadToTempFile')
  const path = '/file/upload/signed'
  expect(await server.phone().post(path, form('x', 'image/png', { policy: '{}', signature: 'mine' }))).toMatchObject({ message: '上传已过期，请重试' })
  // 50 fields of 100,000 characters make 5 million characters ahead of the file, which must be
  // refused with 413 before the file is saved.
  const many = Object.fromEntries(Array.from({ length: 50 }, (_, at) => [`field${at}`, 'x'.repeat(100_000)]))
  expect((await server.phone().post(path, form('x', 'image/png', many))).status).toBe(413)
  expect(saveUploadToTempFile).not.toHaveBeenCalled()
  await chen.post('/file/chat-space/c.png', form('x'))
  expect(saveUploadToTempFile).toHaveBeenCalledOnce()
})

it('reports a full disk before writing anything, and still answers other requests', async () => {
  // Pretends that 99 MiB are free. Sending a message must fail in this state while reading the
  // user's own data still works.
  const free = vi.spyOn(disk, 'free').mockReturnValue(99 * 1024 * 1024)
  expect(await chen.post('/message', { uid: 2, content: '你好' })).toMatchObject({ code: 500, message: '服务器存储空间不足，请稍后再试' })
  expect((await chen.get('/user/getUserInfo')).code).toBe(200)
  // `disk` is shared with the running server, so the mock must be undone before the message can be
  // sent again and before later tests write.
  free.mockRestore()
  expect((await chen.post('/message', { uid: 2, content: '你好' })).code).toBe(200)
})

it('stores nothing of a rejected or interrupted upload', async () => {
  // Counts every entry in the folder, so temporary files left behind would be noticed, too.
  const kept = () => readdirSync(join(server.world, 'files')).length
  const before = kept()
  const two = form('one')
  // The second file arrives after the first was received completely, so the server has to delete a
  // file that it had already saved.
  two.append('more', new Blob(['two']), 'b.png')
  expect((await chen.post('/file/chat-space/two.png', two)).code).not.toBe(200)
  expect(kept()).toBe(before)
  // Imitates an upload that was cut off when the server stopped; the restart must remove the
  // leftover.
  writeFileSync(join(server.world, 'files', 'arriving-half'), 'x')
  await server.restart()
  expect(kept()).toBe(before)
})

it('never lets an uploaded page run scripts on the app\'s origin', async () => {
  // The last argument names the form field, which is where this endpoint takes the extension from.
  // Of "17000.html" only ".html" may remain, after a random name of 36 characters.
  const { data } = await chen.post('/inner/file/upload/idea', form('<script>alert(1)</script>', 'text/html', {}, '17000.html'))
  expect(data).toMatchObject({ bucket: 'idea', name: expect.stringMatching(/^[\w-]{36}\.html$/) })
  const { headers } = await read(data.url)
  // The page must come back as a download of unknown type, not as HTML, and with a sandbox policy
  // in case a browser opens it after all.
  expect(headers.get('content-type')).toBe('application/octet-stream')
  expect(headers.get('content-disposition')).toBe('attachment')
  expect(headers.get('content-security-policy')).toContain('sandbox')
})
