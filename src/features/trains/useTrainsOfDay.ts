import type { TrainQuery } from '@/api/trains'
import { queryLeftTicket } from '@/api/trains'
import { useRequest } from '@/frame/useRequest'

/**
 * The trains between two stations on one day. They are loaded only when `restart` is called. `trains` is undefined if
 * no train runs between the stations.
 */
export const useTrainsOfDay = (query: () => TrainQuery) =>
  useRequest(async () => ({ trains: await queryLeftTicket(query()) }), { isManual: true })

export type TrainsOfDay = ReturnType<typeof useTrainsOfDay>
