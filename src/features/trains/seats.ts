import type { Berth, ChosenTrain, SeatClass, SeatRequest, TrainListing } from '@/wire/trains'
import Big from 'big.js'
import { computed, ref, shallowRef } from 'vue'
import { monthDay } from '@/common/time/days'
import { hint_text } from '@/frame/overlays'
import { MOST_WITH_SEATS } from '@/wire/trainRules'
import { SEAT_LETTERS } from '@/wire/trains'
import { nearLabel } from './times'

export interface BerthCount extends Berth {
  num: number
}

/** What is chosen on one train for so many people: a class, and in it their seats or berths. */
export function useSeatChoice(train: () => TrainListing | undefined, people: () => number) {
  const seat = shallowRef<SeatClass>()
  /** "1A": row and letter, in the order in which they were chosen */
  const codes = ref<string[]>([])
  const berths = ref<BerthCount[]>([])

  const isSleeper = computed(() => !!seat.value?.otherSeats)
  const hasMap = computed(() => !!train()?.isSupportChooseSeat && !!seat.value && !!SEAT_LETTERS[seat.value.seatType] && people() > 0 && people() <= MOST_WITH_SEATS)
  const totalBerths = computed(() => berths.value.reduce((total, { num }) => total + num, 0))
  const tickets = computed(() => isSleeper.value ? totalBerths.value : seat.value ? people() : 0)

  /** Other people travel: they sit elsewhere. */
  function clear() {
    codes.value = []
    berths.value = (seat.value?.otherSeats ?? []).map(one => ({ ...one, num: 0 }))
  }

  /** One row is enough for one person. */
  const rows = computed(() => people() > 1 ? 2 : 1)

  const parts = computed(() => isSleeper.value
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
    fares: computed(() => parts.value.reduce((sum, { price, num }) => sum.plus(new Big(price).times(num)), new Big(0))),
    /** "¥55.5×2张" */
    fareLine: computed(() => parts.value.map(({ price, num }) => `¥${Number(price)}×${num}张`).join('+')),

    choose(chosen: SeatClass) {
      if (chosen.leftTicketNum <= 0)
        return
      seat.value = chosen
      clear()
    },
    clear,
    /** Fewer people travel: drops the seats that are too many. */
    shrink() {
      const kept = codes.value.filter(code => Number(code[0]) <= rows.value).slice(0, people())
      clear()
      codes.value = kept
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

    /** What has still to be chosen */
    missing(): string | undefined {
      if (!seat.value)
        return '请选择席别'
      if (hasMap.value && codes.value.length !== people())
        return '请选择座位'
      return isSleeper.value && totalBerths.value !== people() ? '请选择铺位' : undefined
    },

    /** `byType`: berths are counted by their types, not in their order. */
    request(passengerIds: number[], byType = false): SeatRequest {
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

/** What was chosen, as it is gone through once more */
export const chosenLines = ({ postTime, fromTime, fromStation, toTime, toStation, trainCode }: ChosenTrain, { seat }: SeatChoice, names: string): string[] => [
  [monthDay(postTime), nearLabel(postTime), '出发'].filter(Boolean).join(' '),
  `${fromTime}${fromStation} - ${toTime}${toStation}`,
  `${trainCode} ${seat.value?.seatTypeName ?? ''}`,
  `乘客：${names}`,
]
