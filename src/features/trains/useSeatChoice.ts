import type { Berth, ChosenTrain, SeatClass, TrainListing, TrainSeatRequest } from '@/wire/trains'
import Big from 'big.js'
import { computed, ref, shallowRef } from 'vue'
import { formatMonthDay } from '@/common/time/days'
import { hint_text } from '@/frame/overlays'
import { SEAT_LETTERS } from '@/wire/trains'
import { MAX_PASSENGERS_CHOOSING_SEATS } from '@/wire/trainTicketRules'
import { todayOrTomorrowLabel } from './trainTimes'

export interface BerthCount extends Berth {
  num: number
}

/** The seat class that the user selects on one train, and the seats or berths for the passengers */
export function useSeatChoice(train: () => TrainListing | undefined, people: () => number) {
  const seat = shallowRef<SeatClass>()
  /** Selected seats such as "1A" (row and letter), in the order of selection */
  const codes = ref<string[]>([])
  const berths = ref<BerthCount[]>([])

  const isSleeper = computed(() => !!seat.value?.otherSeats)
  const hasMap = computed(() => !!train()?.isSupportChooseSeat && !!seat.value && !!SEAT_LETTERS[seat.value.seatType] && people() > 0 && people() <= MAX_PASSENGERS_CHOOSING_SEATS)
  const totalBerths = computed(() => berths.value.reduce((total, { num }) => total + num, 0))
  const tickets = computed(() => isSleeper.value ? totalBerths.value : seat.value ? people() : 0)

  /** Clears the selected seats and berths, for example when the passengers have changed. */
  function clear() {
    codes.value = []
    berths.value = (seat.value?.otherSeats ?? []).map(one => ({ ...one, num: 0 }))
  }

  /** Number of rows that the seat map shows */
  const rows = computed(() => people() > 1 ? 2 : 1)

  const fareItems = computed(() => isSleeper.value
    ? berths.value.filter(({ num }) => num).map(({ ticketPrice, num }) => ({ price: ticketPrice, num }))
    : seat.value ? [{ price: seat.value.ticketPrice, num: people() }] : [])

  return {
    seat,
    codes,
    berths,
    isSleeper,
    hasMap,
    rows,
    people,
    totalBerths,
    tickets,
    fares: computed(() => fareItems.value.reduce((sum, { price, num }) => sum.plus(new Big(price).times(num)), new Big(0))),
    /** The fares as text, for example "¥55.5×2张" */
    fareLine: computed(() => fareItems.value.map(({ price, num }) => `¥${Number(price)}×${num}张`).join('+')),

    choose(chosen: SeatClass) {
      if (chosen.leftTicketNum <= 0)
        return
      seat.value = chosen
      clear()
    },
    clear,
    /**
     * Call this when passengers were removed: keeps as many of the selected seats as there are passengers left. Berths
     * must be selected again.
     */
    shrink() {
      const remaining = codes.value.filter(code => Number(code[0]) <= rows.value).slice(0, people())
      clear()
      codes.value = remaining
    },
    toggle(code: string) {
      codes.value = codes.value.includes(code) ? codes.value.filter(one => one !== code) : [...codes.value, code].slice(-people())
    },
    plus(berth: BerthCount) {
      if (totalBerths.value > 0 && totalBerths.value >= people())
        hint_text('你选的铺位已超出乘车人数')
      else
        berth.num++
    },
    minus(berth: BerthCount) {
      berth.num = Math.max(0, berth.num - 1)
    },

    /**
     * Returns a message about the first thing that the user still has to select; undefined if the selection is
     * complete.
     */
    missing(): string | undefined {
      if (!seat.value)
        return '请选择席别'
      if (hasMap.value && codes.value.length !== people())
        return '请选择座位'
      return isSleeper.value && totalBerths.value !== people() ? '请选择铺位' : undefined
    },

    /**
     * Returns the part of the order request that describes the train and the seats. `byType`: lists the berths by type
     * (lower, middle, upper), not in their displayed order.
     */
    request(passengerIds: number[], byType = false): TrainSeatRequest {
      const { trainCode, fromStation, toStation, fromDateTime, toDateTime } = train()!
      const counts = byType ? [1, 2, 3].map(type => berths.value.find(({ sleeperType }) => sleeperType === type)?.num ?? 0) : berths.value.map(({ num }) => num)
      return {
        trainCode,
        fromStation,
        toStation,
        fromDateTime,
        toDateTime,
        isChooseSeats: codes.value.length > 0,
        seatType: seat.value!.seatType,
        passengerIds,
        chooseSeats: codes.value.join(''),
        chooseSleeper: counts.join(''),
      }
    },
  }
}

export type SeatChoice = ReturnType<typeof useSeatChoice>

/** Returns the lines that sum up a booking while it's being processed: day, route, train and passengers. */
export const formatBookingLines = ({ postTime, fromTime, fromStation, toTime, toStation, trainCode }: ChosenTrain, { seat }: SeatChoice, names: string): string[] => [
  [formatMonthDay(postTime), todayOrTomorrowLabel(postTime), '出发'].filter(Boolean).join(' '),
  `${fromTime}${fromStation} - ${toTime}${toStation}`,
  `${trainCode} ${seat.value?.seatTypeName ?? ''}`,
  `乘客：${names}`,
]
