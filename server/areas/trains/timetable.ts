/*
 * Registers the routes that answer questions about stations, train types, the service fee, the
 * stops of a train and the trains between two stations. They read no user data: the answers depend
 * on the query fields and, for the ticket search, on the server's clock.
 */
import type { Routes } from '../../kernel'
import type { HotCity, NearStation, StationGroup, TrainListing, TrainStop, TrainType } from '@/wire/trains'
import { isValidDay } from '@/common/time/days'
import { parseTimeOrNow } from '@/common/time/time'
import { SERVICE_FEE } from '@/wire/trainTicketRules'
import { now } from '../../clock'
import { Refusal } from '../../refusal'
import { POPULAR_CITIES, stationGroups, stationsNearCity } from '../../trains/stations'
import { stopsOfTrain, trainsBetween, trainTypeOptions } from '../../trains/timetable'

export function trainSearchRoutes({ get }: Routes) {
  get('/qnlt/trainCityInfo/cityList', (): StationGroup[] => stationGroups())
  get('/qnlt/trainCityInfo/hotCity', (): HotCity[] => POPULAR_CITIES.map(cityName => ({ cityName })))
  get('/qnlt/trainCityInfo/presentCityTrain', ({ fields }): NearStation[] => stationsNearCity(fields.text('cityName')))
  get('/qnlt/trainType/list', (): TrainType[] => trainTypeOptions())
  get('/qnlt/train/ServiceCharge', (): number => SERVICE_FEE)
  get('/qnlt/train/queryByTrainCodeV2', ({ fields }): TrainStop[] => stopsOfTrain(fields.text('trainNo')))

  /**
   * Returns the trains of the chosen types that haven't left yet; undefined when no train at all runs between the
   * stations on that day.
   */
  get('/qnlt/train/queryLeftTicket', ({ fields }): TrainListing[] | undefined => {
    const day = fields.text('fromDate')
    // The day is checked first, so `trainsBetween` isn't called with an invalid one.
    if (!isValidDay(day))
      throw new Refusal('请选择出发日期')
    // Splitting an empty string gives one empty item. `filter(Boolean)` removes it, so that no
    // chosen type means no restriction.
    const types = fields.text('trainType', '').split(',').filter(Boolean)
    const trains = trainsBetween(fields.text('fromStation'), fields.text('toStation'), day)
    // A type is compared with the first character of the train code: "G,D" keeps trains whose
    // codes begin with G or D. The length is checked before filtering, so a day whose trains have
    // all left gives an empty list, not undefined.
    return trains.length
      ? trains.filter(({ trainCode, fromDateTime }) => parseTimeOrNow(fromDateTime) > now() && (!types.length || types.includes(trainCode[0])))
      : undefined
  })
}
