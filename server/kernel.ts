import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { User } from './world/people'
import type { Session } from './world/sessions'
import type { ApiEnvelope } from '@/wire/envelope'
import process from 'node:process'
import { Fields } from './fields'
import { basicMode } from './messaging/basicMode'
import { Refusal } from './refusal'
import { findSessionByShopTicket } from './shop/ticket'
import { writeListener } from './world/collection'
import { runOnce } from './world/idempotency'
import { users } from './world/people'
import { findSessionByToken } from './world/sessions'
import { chargeForRequest } from './writeLimits'

const SERVER_ERROR = 500
const TOO_LARGE = 413
const BAD_REQUEST = 400

/** A request, whether its sender is signed in or not */
export interface RequestContext {
  /** Path, query and body parameters, merged */
  fields: Fields
  request: FastifyRequest
  reply: FastifyReply
  /**
   * Set by a `once` endpoint: the id of the record that it created. A retry checks whether that record still exists.
   */
  created?: number
}

/** A request of a signed-in user. The token alone decides who that is, never a field of the request. */
export interface SignedInRequest extends RequestContext {
  actor: Readonly<User>
  session: Readonly<Session>
}

type Method = 'get' | 'post' | 'put' | 'patch' | 'delete'
type EndpointMethods<Given> = Record<Method, (path: string, answer: (given: Given) => unknown) => void>
/**
 * `records` is the collection of what the endpoint creates. When the record was deleted meanwhile, a repeated request
 * creates it again.
 */
type IdempotentEndpointMethods<Given> = Record<Method, (path: string, answer: (given: Given) => unknown, records?: { get: (created: number, given: Given) => unknown }) => void>

/**
 * An area declares its endpoints with these methods. An endpoint returns the `data` of its reply or throws a `Refusal`.
 * Its return type is the app's own type of that data, so that app and server can't drift apart:
 * `route.get('/user/newUserInfo', (request): UserProfile => ...)`.
 * `open` is for endpoints that need no sign-in. `once` is for those that create, send or cost something: a retry with
 * the same request id doesn't do it twice. Endpoints that only set a value don't need `once`.
 */
export interface Routes extends EndpointMethods<SignedInRequest> {
  once: IdempotentEndpointMethods<SignedInRequest>
  open: EndpointMethods<RequestContext> & { once: IdempotentEndpointMethods<RequestContext> }
}

export type Area = (route: Routes) => void

/** A reply with fields beside `data` */
export class ExtendedReply<Reply extends ApiEnvelope> {
  constructor(readonly data: Reply['data'], readonly beside: Omit<Reply, keyof ApiEnvelope> & Partial<Pick<ApiEnvelope, 'token' | 'message'>>) {}
}

/** Creates a reply with fields beside `data`, such as a new token: `createReplyWithExtraFields(id, { timestamp })` */
export function createReplyWithExtraFields<Reply extends ApiEnvelope>(data: Reply['data'], beside: ExtendedReply<Reply>['beside']): ExtendedReply<Reply> {
  return new ExtendedReply(data, beside)
}

/** How one API reports success and authenticates its requests */
export interface ApiConventions {
  success: number
  authenticate: (context: RequestContext) => SignedInRequest
}

function createEndpointMethods<Given extends RequestContext & Partial<SignedInRequest>>(server: FastifyInstance, success: number, authenticate: (context: RequestContext) => Given) {
  const envelope = (result: unknown) => {
    const { data, beside } = result instanceof ExtendedReply ? result : new ExtendedReply(result, {})
    return { code: success, message: '', data, ...beside }
  }
  const createMethods = (isOnce: boolean): IdempotentEndpointMethods<Given> => {
    const method = (method: string): IdempotentEndpointMethods<Given>['get'] => (url, answer, records) => {
      async function handle(given: Given) {
        const { request, reply } = given
        if (isOnce && !basicMode.on) {
          const { requestId } = request.query as { requestId?: unknown }
          return runOnce(given.actor?.id ?? 0, `${method} ${url}`, requestId, () => {
            const result = answer(given)
            return result instanceof Promise ? result.then(envelope) : envelope(result)
          }, { created: () => given.created, exists: created => !records || records.get(created, given) })
        }
        const result = await answer(given)
        return result === reply ? reply : envelope(result)
      }
      server.route({ method, url, async handler(request, reply) {
        const given = authenticate({ fields: new Fields(request), request, reply })
        return given.actor ? writeListener.run(chargeForRequest(request, given.actor.id), handle, given) : handle(given)
      } })
    }
    return { get: method('GET'), post: method('POST'), put: method('PUT'), patch: method('PATCH'), delete: method('DELETE') }
  }
  return { ...createMethods(false), once: createMethods(true) }
}

function toSignedInRequest(session: Readonly<Session> | undefined, context: RequestContext): SignedInRequest {
  const actor = session && users.get(session.userId)
  if (!actor)
    throw new Refusal('登录已过期，请重新登录', Refusal.EXPIRED)
  return { ...context, actor, session }
}

/** File uploads send their token as `Authorization`, without the `access-token` header of other requests. */
const UPLOADS_PATH = '/inner/file/upload/'

export function authenticateRequest(context: RequestContext): SignedInRequest {
  const { headers, url } = context.request
  const { 'access-token': token = '', authorization = '' } = headers
  return toSignedInRequest(findSessionByToken(String(url.startsWith(UPLOADS_PATH) ? authorization : token || authorization)), context)
}

/**
 * Identifies the user of a request to the shop by a ticket, because its `Authorization` is the same for all users.
 * Throws when either is invalid.
 */
function authenticateShopRequest(context: RequestContext): SignedInRequest {
  const { authorization = '', 'x-user-ticket': ticket = '' } = context.request.headers
  if (authorization !== (process.env.VITE_SHOP_AUTHORIZATION ?? ''))
    throw new Refusal('请求有误', 403)
  return toSignedInRequest(findSessionByShopTicket(String(ticket)), context)
}

const MAIN_API: ApiConventions = { success: 200, authenticate: authenticateRequest }
export const SHOP_API: ApiConventions = { success: 0, authenticate: authenticateShopRequest }

export function registerAreaEndpoints(server: FastifyInstance, areas: Area[], { success, authenticate }: ApiConventions = MAIN_API): void {
  server.setErrorHandler((error: Error & { statusCode?: number }, request, reply) => {
    if (error instanceof Refusal)
      return reply.code(error.code === Refusal.EXPIRED ? 401 : 200).send({ code: error.code, message: error.message, data: error.data })
    // A malformed URL is the client's fault, not an error of the server.
    const status = error instanceof URIError ? BAD_REQUEST : error.statusCode ?? SERVER_ERROR
    if (status >= SERVER_ERROR)
      console.error(request.method, request.routeOptions.url, error)
    return reply.code(status).send({ code: status, message: status === TOO_LARGE ? '文件过大' : status < SERVER_ERROR ? '请求有误' : '' })
  })
  const routes: Routes = { ...createEndpointMethods(server, success, authenticate), open: createEndpointMethods<RequestContext>(server, success, context => context) }
  areas.forEach(area => area(routes))
}
