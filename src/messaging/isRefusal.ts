import { ApiError } from '@/api/client'

/** Something between the app and the server has answered in its place. */
const GATEWAY = [502, 503, 504]

/** The server itself has said no: another try would end the same. */
export const isRefusal = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.code !== 0 && !GATEWAY.includes(error.code)
