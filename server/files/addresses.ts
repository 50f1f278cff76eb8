import type { Visit } from '../kernel'

export const originOf = ({ request }: Visit) => `${request.protocol}://${request.host}`

/** Where the app that asks finds a file */
export const addressOf = (visit: Visit, bucket: string, name: string) => `${originOf(visit)}/file/${encodeURIComponent(bucket)}/${encodeURIComponent(name)}`

export const avatarOf = (visit: Visit, uid: number) => addressOf(visit, 'user-icon', String(uid))
