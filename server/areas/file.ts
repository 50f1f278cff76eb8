import type { FastifyReply } from 'fastify'
import type { Arrived } from '../files/store'
import type { Call, Routes, Visit } from '../kernel'
import type { User } from '../world/people'
import type { UploadedFile, UploadSign } from '@/wire/upload'
import { Buffer } from 'node:buffer'
import { randomUUID } from 'node:crypto'
import { Readable } from 'node:stream'
import { PICTURE_POINTS } from '@/wire/upload'
import { now } from '../clock'
import { isClosed, openAddressOf, opens, originOf } from '../files/addresses'
import { buckets, folders } from '../files/buckets'
import { HARMLESS, sendStored } from '../files/send'
import { discard, ensurePicture, findFile, keep, receive } from '../files/store'
import { drawn } from '../pictures/drawn'
import { Refusal } from '../refusal'
import { PRIVATE } from '../shop/pictures'
import { membershipsOf } from '../world/groups'
import { friendsOf, users } from '../world/people'
import { isSigned, sign } from '../world/secret'
import { charge, chargeReceivers } from '../writing'

const SIGNED_MS = 10 * 60_000
const FOR_GOOD = 'public, max-age=31536000, immutable'
const FOR_A_WHILE = 'public, max-age=300'

/** The one file of an upload. `admit` sees the fields that stand before it, and refuses before any of it is taken. */
async function read({ request }: Visit, admit?: (fields: Record<string, string>) => void): Promise<{ file: Arrived, name: string }> {
  const fields: Record<string, string> = {}
  let file: { file: Arrived, name: string } | undefined
  if (!request.isMultipart())
    throw new Refusal('请选择文件', 400)
  try {
    for await (const part of request.parts()) {
      if (part.type === 'field') {
        fields[part.fieldname] = String(part.value)
        continue
      }
      admit?.(fields)
      file = { file: await receive(part), name: part.fieldname }
    }
  }
  catch (error) {
    // A second file, or a connection that ended behind the first one
    if (file)
      discard(file.file)
    throw error
  }
  if (!file)
    throw new Refusal('请选择文件', 400)
  return file
}

/** A file inside JSON, as a text that names its type: "data:image/png;base64,…" */
async function readText({ request }: Visit): Promise<Arrived> {
  const { file } = (request.body ?? {}) as { file?: unknown }
  const [, mimetype, data] = /^data:([\w.+/-]+);base64,(.+)$/s.exec(String(file)) ?? []
  if (!data)
    throw new Refusal('请选择文件', 400)
  return receive({ mimetype, file: Object.assign(Readable.from([Buffer.from(data, 'base64')]), { truncated: false, bytesRead: data.length }) })
}

function mustBeAllowed(actor: Readonly<User>, bucket: string, name: string): void {
  if (!buckets.get(bucket)?.mayWrite(actor, name))
    throw new Refusal('无权上传该文件')
}

function save(visit: Visit, actor: Readonly<User>, file: Arrived, bucket: string, name: string): UploadedFile {
  keep(file, bucket, name, actor)
  return { bucket, name, url: openAddressOf(visit, bucket, name) }
}

async function upload(visit: Visit, actor: Readonly<User>, file: Arrived, bucket: string, name: string): Promise<UploadedFile> {
  try {
    mustBeAllowed(actor, bucket, name)
    const { changes, mostPoints = PICTURE_POINTS, tell } = buckets.get(bucket)!
    const { type } = changes ? ensurePicture(file, mostPoints) : file
    if (tell)
      chargeReceivers(actor.id, friendsOf(actor.id).length + membershipsOf(actor.id).length)
    const saved = save(visit, actor, { ...file, type }, bucket, name)
    tell?.(name)
    return saved
  }
  catch (error) {
    discard(file)
    throw error
  }
}

interface Permit { actor: Readonly<User>, bucket: string, name: string }

function permitOf({ policy = '', signature = '' }: Record<string, string>): Permit {
  const { bucket, name, uid, until } = isSigned(policy, signature) ? JSON.parse(policy) : { until: 0 }
  const actor = users.get(uid)
  if (!actor || until < now())
    throw new Refusal('上传已过期，请重试')
  mustBeAllowed(actor, bucket, name)
  return { actor, bucket, name }
}

export function file(route: Routes) {
  route.open.get('/file/:bucket/:name', async ({ fields, request, reply }): Promise<FastifyReply> => {
    const [bucket, name] = [fields.text('bucket'), fields.text('name')]
    const closed = isClosed(bucket)
    const isShut = closed && !opens(bucket, name, fields.number('until', 0), fields.text('signature', ''))
    const stored = bucket === PRIVATE || isShut ? undefined : findFile(bucket, name)
    reply.headers({ ...HARMLESS, 'cache-control': closed ? 'no-store' : buckets.get(bucket)?.changes ? FOR_A_WHILE : FOR_GOOD })
    if (!stored) {
      const picture = isShut ? undefined : await drawn(bucket, name, request.ip)
      reply.header('cache-control', FOR_A_WHILE)
      if (!picture)
        return reply.code(404).send({ code: 404, message: '文件不存在' })
      const { png, tag } = picture
      reply.header('etag', `"${tag}"`)
      return request.headers['if-none-match'] === `"${tag}"` ? reply.code(304).send() : reply.type('image/png').send(png)
    }
    return sendStored(reply, stored)
  })

  const takeNamed = async (call: Call): Promise<UploadedFile> => {
    const { fields, actor } = call
    const [bucket, name] = [fields.text('bucket'), fields.text('name')]
    mustBeAllowed(actor, bucket, name)
    const file = call.request.isMultipart() ? (await read(call)).file : await readText(call)
    return upload(call, actor, file, bucket, name)
  }
  route.post('/file/:bucket/:name', takeNamed)
  route.post('/file/base64/:bucket/:name', takeNamed)

  /** Who may write a file gets signed fields that let whoever holds them send it, for a while. */
  route.get('/file/upload/sign', (call): UploadSign => {
    const [bucket, name] = [call.fields.text('bucket'), call.fields.text('name')]
    mustBeAllowed(call.actor, bucket, name)
    const policy = JSON.stringify({ bucket, name, uid: call.actor.id, until: now() + SIGNED_MS })
    return { host: `${originOf(call)}/file/upload/signed`, parameters: { policy, signature: sign(policy) } }
  })
  route.open.post('/file/upload/signed', async (visit): Promise<UploadedFile> => {
    let permit: Permit | undefined
    const { file } = await read(visit, (fields) => {
      permit = permitOf(fields)
      charge(visit.request, permit.actor.id)
    })
    const { actor, bucket, name } = permit!
    return upload(visit, actor, file, bucket, name)
  })

  /** The server chooses the name; the app's only gives the ending. */
  route.post('/inner/file/upload/:folder', async (call): Promise<UploadedFile> => {
    const folder = folders.find(one => one === call.fields.text('folder'))
    if (!folder)
      throw new Refusal('无权上传该文件')
    const { file, name } = await read(call)
    const ending = /\.\w{1,8}$/.exec(name)?.[0].toLowerCase() ?? ''
    return save(call, call.actor, file, folder, randomUUID() + ending)
  })
}
