import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { User } from './world/people'
import type { Session } from './world/sessions'
import type { ApiEnvelope } from '@/wire/envelope'
import process from 'node:process'
import { Fields } from './fields'
import { plainServer } from './messaging/plain'
import { Refusal } from './refusal'
import { sessionOfTicket } from './shop/ticket'
import { once } from './world/answers'
import { users } from './world/people'
import { sessionOf } from './world/sessions'
import { charge } from './writing'

const FAILED = 500
const TOO_LARGE = 413
const BAD = 400

/** A request of somebody who needn't be signed in. */
export interface Visit {
  /** Path, query and body in one: a value is read by its name, wherever the app put it. */
  fields: Fields
  request: FastifyRequest
  reply: FastifyReply
  /** Set by a request under `once`: the id of what it has created */
  created?: number
}

/** A request of a signed-in user. Who asks is known by the token alone, never by a field. */
export interface Call extends Visit {
  actor: Readonly<User>
  session: Readonly<Session>
}

type Method = 'get' | 'post' | 'put' | 'patch' | 'delete'
type Declare<Given> = Record<Method, (path: string, answer: (given: Given) => unknown) => void>
/** `records` hold what is `created`: once it was deleted, the same request creates it again. */
type DeclareOnce<Given> = Record<Method, (path: string, answer: (given: Given) => unknown, records?: { get: (created: number, given: Given) => unknown }) => void>

/**
 * What an area declares its endpoints with. An endpoint returns the `data` of its reply, or throws a `Refusal`.
 * It names the app's own type of that data, so that neither side can change it alone:
 * `route.get('/user/newUserInfo', (call): UserProfile => ...)`.
 * Under `open` stand those that need no sign-in, under `once` those that make, send or cost something: asked again
 * because an answer got lost, they do it once. What sets how something is does no harm twice and needs neither.
 */
export interface Routes extends Declare<Call> {
  once: DeclareOnce<Call>
  open: Declare<Visit> & { once: DeclareOnce<Visit> }
}

export type Area = (route: Routes) => void

/** A whole reply, for the few that carry fields beside their `data` */
export class Extended<Reply extends ApiEnvelope> {
  constructor(readonly data: Reply['data'], readonly beside: Omit<Reply, keyof ApiEnvelope> & Partial<Pick<ApiEnvelope, 'token' | 'message'>>) {}
}

/** A reply with fields beside its `data`, such as a new token: `(call): Extended<Sent> => withFields(id, { timestamp })` */
export function withFields<Reply extends ApiEnvelope>(data: Reply['data'], beside: Extended<Reply>['beside']): Extended<Reply> {
  return new Extended(data, beside)
}

/** What a server says for success, and how it knows who asks */
export interface Manner {
  success: number
  meet: (visit: Visit) => Call
}

function declare<Given extends Visit & Partial<Call>>(server: FastifyInstance, success: number, meet: (visit: Visit) => Given) {
  const envelope = (result: unknown) => {
    const { data, beside } = result instanceof Extended ? result : new Extended(result, {})
    return { code: success, message: '', data, ...beside }
  }
  const declared = (isOnce: boolean): DeclareOnce<Given> => {
    const method = (method: string): DeclareOnce<Given>['get'] => (url, answer, records) => {
      server.route({ method, url, async handler(request, reply) {
        const given = meet({ fields: new Fields(request), request, reply })
        if (given.actor)
          charge(request, given.actor.id)
        if (isOnce && !plainServer.on) {
          const { requestId } = request.query as { requestId?: unknown }
          return once(given.actor?.id ?? 0, `${method} ${url}`, requestId, () => {
            const result = answer(given)
            return result instanceof Promise ? result.then(envelope) : envelope(result)
          }, { created: () => given.created, exists: created => !records || records.get(created, given) })
        }
        const result = await answer(given)
        return result === reply ? reply : envelope(result)
      } })
    }
    return { get: method('GET'), post: method('POST'), put: method('PUT'), patch: method('PATCH'), delete: method('DELETE') }
  }
  return { ...declared(false), once: declared(true) }
}

function calledBy(session: Readonly<Session> | undefined, visit: Visit): Call {
  const actor = session && users.get(session.userId)
  if (!actor)
    throw new Refusal('登录已过期，请重新登录', Refusal.EXPIRED)
  return { ...visit, actor, session }
}

/** Only here the token comes as `Authorization` alone. */
const UPLOADS = '/inner/file/upload/'

export function signedIn(visit: Visit): Call {
  const { headers, url } = visit.request
  const { 'access-token': token = '', authorization = '' } = headers
  return calledBy(sessionOf(String(url.startsWith(UPLOADS) ? authorization : token || authorization)), visit)
}

/** The shop knows its app by a fixed value, and who asks by a ticket alone. */
function withTicket(visit: Visit): Call {
  const { authorization = '', 'x-user-ticket': ticket = '' } = visit.request.headers
  if (authorization !== (process.env.VITE_SHOP_AUTHORIZATION ?? ''))
    throw new Refusal('请求有误', 403)
  return calledBy(sessionOfTicket(String(ticket)), visit)
}

const MAIN: Manner = { success: 200, meet: signedIn }
export const SHOP: Manner = { success: 0, meet: withTicket }

export function mount(server: FastifyInstance, areas: Area[], { success, meet }: Manner = MAIN): void {
  server.setErrorHandler((error: Error & { statusCode?: number }, request, reply) => {
    if (error instanceof Refusal)
      return reply.code(error.code === Refusal.EXPIRED ? 401 : 200).send({ code: error.code, message: error.message, data: error.data })
    // An address among what was given that nobody can read
    const status = error instanceof URIError ? BAD : error.statusCode ?? FAILED
    if (status >= FAILED)
      console.error(request.method, request.routeOptions.url, error)
    return reply.code(status).send({ code: status, message: status === TOO_LARGE ? '文件过大' : status < FAILED ? '请求有误' : '' })
  })
  const routes: Routes = { ...declare(server, success, meet), open: declare<Visit>(server, success, visit => visit) }
  areas.forEach(area => area(routes))
}
