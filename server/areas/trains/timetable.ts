import type { Routes } from '../../kernel'
import type { HotCity, NearStation, StationGroup, TrainListing, TrainStop, TrainType } from '@/wire/trains'
import { isDay } from '@/common/time/days'
import { parseTime } from '@/common/time/time'
import { SERVICE_FEE } from '@/wire/trainTicketRules'
import { now } from '../../clock'
import { Refusal } from '../../refusal'
import { POPULAR_CITIES, stationGroups, stationsNear } from '../../trains/stations'
import { stopsOfTrain, trainsBetween, trainTypes } from '../../trains/timetable'

export function trainsRoutes({ get }: Routes) {
  get('/qnlt/trainCityInfo/cityList', (): StationGroup[] => stationGroups())
  get('/qnlt/trainCityInfo/hotCity', (): HotCity[] => POPULAR_CITIES.map(cityName => ({ cityName })))
  get('/qnlt/trainCityInfo/presentCityTrain', ({ fields }): NearStation[] => stationsNear(fields.text('cityName')))
  get('/qnlt/trainType/list', (): TrainType[] => trainTypes())
  get('/qnlt/train/ServiceCharge', (): number => SERVICE_FEE)
  get('/qnlt/train/queryByTrainCodeV2', ({ fields }): TrainStop[] => stopsOfTrain(fields.text('trainNo')))

  /** Returns undefined when no train runs between the stations, and an empty list when all have left. */
  get('/qnlt/train/queryLeftTicket', ({ fields }): TrainListing[] | undefined => {
    const day = fields.text('fromDate')
    if (!isDay(day))
      throw new Refusal('请选择出发日期')
    const types = fields.text('trainType', '').split(',').filter(Boolean)
    const found = trainsBetween(fields.text('fromStation'), fields.text('toStation'), day)
    return found.length
      ? found.filter(({ trainCode, fromDateTime }) => parseTime(fromDateTime) > now() && (!types.length || types.includes(trainCode[0])))
      : undefined
  })
}
