import type { TrainQuery } from '@/api/trains'
import { queryLeftTicket } from '@/api/trains'
import { useRequest } from '@/frame/useRequest'

/** The trains of a day, loaded by calling `restart`. `trains` is undefined if there are none between the two places. */
export const useTrainList = (query: () => TrainQuery) =>
  useRequest(async () => ({ trains: await queryLeftTicket(query()) }), { isManual: true })

export type TrainList = ReturnType<typeof useTrainList>
