/*
 * Receives uploads and serves stored or drawn pictures. An upload, sent as a form or as a data
 * URL, is first saved to a temporary file, then checked against its bucket's rules and moved to
 * its final name; if those checks fail, the temporary file is discarded. Permission comes from the
 * signed-in user or from a signed policy, which lets one file be uploaded without signing in.
 * Downloads look for a stored file first and fall back to a drawn picture.
 */
import type { FastifyReply } from 'fastify'
import type { ReceivedFile } from '../files/store'
import type { RequestContext, Routes, SignedInRequest } from '../kernel'
import type { User } from '../world/people'
import type { UploadedFile, UploadSign } from '@/wire/upload'
import { Buffer } from 'node:buffer'
import { randomUUID } from 'node:crypto'
import { Readable } from 'node:stream'
import { MAX_PICTURE_PIXELS } from '@/wire/upload'
import { now } from '../clock'
import { buckets, uploadFolders } from '../files/buckets'
import { SAFE_HEADERS, sendStoredFile } from '../files/sendStored'
import { discardUpload, ensureValidPicture, findFile, saveUploadToTempFile, storeOrReplaceFile } from '../files/store'
import { isPrivateBucket, isValidUrlSignature, originOf, signedFileUrl } from '../files/urls'
import { drawPictureForFileName } from '../pictures/defaultPicture'
import { Refusal } from '../refusal'
import { PRIVATE_FOLDER } from '../shop/pictures'
import { writeListener } from '../world/collection'
import { users } from '../world/people'
import { isValidSignature, signText } from '../world/secret'
import { chargeForRequest } from '../writeLimits'

const SIGNATURE_VALID_MS = 10 * 60_000
const CACHE_FOREVER = 'public, max-age=31536000, immutable'
const CACHE_SHORTLY = 'public, max-age=300'

/**
 * Receives an upload with exactly one file. `admit` gets the fields sent before the file, and may throw before any of
 * the file is stored.
 */
async function receiveFile({ request }: RequestContext, admit?: (fields: Record<string, string>) => void): Promise<{ file: ReceivedFile, name: string }> {
  const fields: Record<string, string> = {}
  let file: { file: ReceivedFile, name: string } | undefined
  if (!request.isMultipart())
    throw new Refusal('请选择文件', 400)
  try {
    for await (const part of request.parts()) {
      if (part.type === 'field') {
        fields[part.fieldname] = String(part.value)
        continue
      }
      // Parts arrive in the order in which they were sent, so `admit` sees only the fields before
      // the file; later ones come too late to count. If it throws, nothing of the file has been
      // saved.
      admit?.(fields)
      file = { file: await saveUploadToTempFile(part), name: part.fieldname }
    }
  }
  catch (error) {
    // The upload failed after its file had arrived, for example because it contains a second one: deletes the file.
    if (file)
      discardUpload(file.file)
    throw error
  }
  if (!file)
    throw new Refusal('请选择文件', 400)
  return file
}

/** Receives a file within JSON, as a data URL: "data:image/png;base64,…" */
async function receiveDataUrl({ request }: RequestContext): Promise<ReceivedFile> {
  const { file } = (request.body ?? {}) as { file?: unknown }
  // A missing `file` becomes the text "undefined", which doesn't match; the empty array then
  // leaves `data` undefined, and the request is refused below.
  const [, mimetype, data] = /^data:([\w.+/-]+);base64,(.+)$/s.exec(String(file)) ?? []
  if (!data)
    throw new Refusal('请选择文件', 400)
  // Gives the decoded bytes the form of a multipart file, a stream with these two properties, so
  // that both kinds of upload are saved by the same function.
  return saveUploadToTempFile({ mimetype, file: Object.assign(Readable.from([Buffer.from(data, 'base64')]), { truncated: false, bytesRead: data.length }) })
}

/**
 * An unknown bucket has no rule to ask, so it is refused with the same message as a forbidden
 * file.
 */
function ensureMayWrite(actor: Readonly<User>, bucket: string, name: string): void {
  if (!buckets.get(bucket)?.mayWrite(actor, name))
    throw new Refusal('无权上传该文件')
}

function save(context: RequestContext, actor: Readonly<User>, file: ReceivedFile, bucket: string, name: string): UploadedFile {
  storeOrReplaceFile(file, bucket, name, actor)
  return { bucket, name, url: signedFileUrl(context, bucket, name) }
}

/**
 * Takes over the received file: when anything in here throws, the temporary file is discarded and
 * the error passed on. Permission is checked again although the callers have done so, because it
 * may have changed while the file was arriving.
 */
async function upload(context: RequestContext, actor: Readonly<User>, file: ReceivedFile, bucket: string, name: string): Promise<UploadedFile> {
  try {
    ensureMayWrite(actor, bucket, name)
    // The bucket must exist here, since `ensureMayWrite` has just thrown for unknown ones. Buckets
    // without a limit of their own use the general one.
    const { isReplaceable, maxPixels = MAX_PICTURE_PIXELS, notify } = buckets.get(bucket)!
    // In buckets with replaceable files, the type found by the picture check is stored instead of
    // the one the sender claimed. Other buckets accept any file and keep the type it came with.
    const { type } = isReplaceable ? ensureValidPicture(file, maxPixels) : file
    const saved = save(context, actor, { ...file, type }, bucket, name)
    // Runs only after the file is stored, so whoever is notified finds the new one.
    notify?.(name)
    return saved
  }
  catch (error) {
    discardUpload(file)
    throw error
  }
}

interface Permit { actor: Readonly<User>, bucket: string, name: string }

function checkPermit({ policy = '', signature = '' }: Record<string, string>): Permit {
  // Parses the policy only once its signature matches. Otherwise `until` is 0, which lies in the
  // past, so a wrong signature gets the same refusal as an expired one.
  const { bucket, name, uid, until } = isValidSignature(policy, signature) ? JSON.parse(policy) : { until: 0 }
  const actor = users.get(uid)
  if (!actor || until < now())
    throw new Refusal('上传已过期，请重试')
  // The policy proves that the user was allowed to write when it was signed; this checks that they
  // still are.
  ensureMayWrite(actor, bucket, name)
  return { actor, bucket, name }
}

export function uploadAndDownloadRoutes(route: Routes) {
  route.open.get('/file/:bucket/:name', async ({ fields, request, reply }): Promise<FastifyReply> => {
    const [bucket, name] = [fields.text('bucket'), fields.text('name')]
    const isPrivate = isPrivateBucket(bucket)
    const isForbidden = isPrivate && !isValidUrlSignature(bucket, name, fields.number('until', 0), fields.text('signature', ''))
    // A private file without a valid signature is treated as if it didn't exist, so the reply is
    // the same 404 as for a missing one.
    const stored = bucket === PRIVATE_FOLDER || isForbidden ? undefined : findFile(bucket, name)
    // A replaceable file can change under the same URL, so browsers keep it for five minutes only.
    // Other public files are kept for a year, and private ones aren't stored at all.
    reply.headers({ ...SAFE_HEADERS, 'cache-control': isPrivate ? 'no-store' : buckets.get(bucket)?.isReplaceable ? CACHE_SHORTLY : CACHE_FOREVER })
    if (!stored) {
      const picture = isForbidden ? undefined : await drawPictureForFileName(bucket, name, request.ip)
      // Replaces the header set above. Otherwise a 404 or a drawn picture could be cached for a
      // year, although a file may be uploaded under this name later.
      reply.header('cache-control', CACHE_SHORTLY)
      if (!picture)
        return reply.code(404).send({ code: 404, message: '文件不存在' })
      const { png, tag } = picture
      reply.header('etag', `"${tag}"`)
      return request.headers['if-none-match'] === `"${tag}"` ? reply.code(304).send() : reply.type('image/png').send(png)
    }
    return sendStoredFile(reply, stored)
  })

  const uploadNamed = async (request: SignedInRequest): Promise<UploadedFile> => {
    const { fields, actor } = request
    const [bucket, name] = [fields.text('bucket'), fields.text('name')]
    // Refuses before a multipart body is read, so a forbidden upload never reaches the disk.
    ensureMayWrite(actor, bucket, name)
    const file = request.request.isMultipart() ? (await receiveFile(request)).file : await receiveDataUrl(request)
    return upload(request, actor, file, bucket, name)
  }
  route.post('/file/:bucket/:name', uploadNamed)
  // Both paths share one handler, because the form of the body decides how the file is read, not
  // the path.
  route.post('/file/base64/:bucket/:name', uploadNamed)

  /** Returns signed fields with which one file can be uploaded in the next ten minutes, without signing in. */
  route.get('/file/upload/sign', (request): UploadSign => {
    const [bucket, name] = [request.fields.text('bucket'), request.fields.text('name')]
    ensureMayWrite(request.actor, bucket, name)
    // The policy includes the user and the end of its validity, ten minutes from now, because the
    // upload itself arrives without a session.
    const policy = JSON.stringify({ bucket, name, uid: request.actor.id, until: now() + SIGNATURE_VALID_MS })
    return { host: `${originOf(request)}/file/upload/signed`, parameters: { policy, signature: signText(policy) } }
  })
  route.open.post('/file/upload/signed', async (context): Promise<UploadedFile> => {
    let admitted: Permit & { charge: ReturnType<typeof chargeForRequest> } | undefined
    const { file } = await receiveFile(context, (fields) => {
      const permit = checkPermit(fields)
      admitted = { ...permit, charge: chargeForRequest(context.request, permit.actor.id) }
    })
    // `receiveFile` returns a file only after it has called the callback, so `admitted` is set
    // whenever this line is reached.
    const { actor, bucket, name, charge } = admitted!
    // No user is signed in on this route, so what the upload writes is charged to the user who
    // signed the policy.
    return writeListener.run(charge, () => upload(context, actor, file, bucket, name))
  })

  /** Stores a file under a random name; only the extension comes from the app. */
  route.post('/inner/file/upload/:folder', async (request): Promise<UploadedFile> => {
    // Only folders from the fixed list are accepted, and an unknown one is refused before the body
    // is received.
    const folder = uploadFolders.find(one => one === request.fields.text('folder'))
    if (!folder)
      throw new Refusal('无权上传该文件')
    const { file, name } = await receiveFile(request)
    // `name` is the name of the form field. "17000.HTML" gives ".html"; a name without an ending,
    // or with one of more than eight characters, gives none.
    const ending = /\.\w{1,8}$/.exec(name)?.[0].toLowerCase() ?? ''
    return save(request, request.actor, file, folder, randomUUID() + ending)
  })
}
