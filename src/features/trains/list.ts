import type { TrainQuery } from '@/api/trains'
import { queryLeftTicket } from '@/api/trains'
import { useLoaded } from '@/frame/loaded'

/** Trains of a day, asked for with `anew`. `trains` is missing when none runs between the two places. */
export const useTrainList = (query: () => TrainQuery) =>
  useLoaded(async () => ({ trains: await queryLeftTicket(query()) }), { waits: true })

export type TrainList = ReturnType<typeof useTrainList>
