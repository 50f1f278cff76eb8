import type { OfficialRecord } from './account'
import type { Id } from '@/common/ids'
import { ajax } from './client'

export const getOfficalDetail = (id: Id) => ajax<OfficialRecord>({ url: `/micro/server/${id}`, needToken: true, quiet: true, mayBeEmpty: true })
