/*
 * Exercises the train booking logic without a server: trains and coupons come from mocked API
 * functions, while listings and orders pass through the real wire schemas. The composables run
 * against these, with refs and hand-resolved promises standing in for user input and slow
 * responses. The remaining tests call the pure helpers for totals, order states and time texts
 * directly.
 */
import type { UserCoupon } from '@/wire/bank'
import type { TrainListing } from '@/wire/trains'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { getUserCouponList } from '@/api/coupon'
import { queryLeftTicket } from '@/api/trains'
import { tryParseWithSchema } from '@/common/schema'
import { trainListing, trainOrder } from '@/wire/trains'
import { sumTrainOrderCosts } from '@/wire/trainTicketRules'
import { trainOrderBannerOf, trainPaymentAmountOf } from './orderState'
import { formatCountdown, formatDurationBetween, formatRunTime, formatTicketsLeft } from './trainTimes'
import { useCoupons } from './useCoupons'
import { useSeatChoice } from './useSeatChoice'
import { useTrainsOfDay } from './useTrainsOfDay'

vi.mock('@/api/trains', () => ({ queryLeftTicket: vi.fn() }))
vi.mock('@/api/coupon', () => ({ getUserCouponList: vi.fn() }))

// The braces-free arrow needs `void`: `mockReset` returns the mock, itself a function, and Vitest
// would call a returned function as cleanup.
beforeEach(() => void vi.mocked(queryLeftTicket).mockReset())

/**
 * `fields` overrides the defaults. The stocks of 20, 21 and 0 cover few, plenty and sold out.
 */
const train = (fields: object = {}) => tryParseWithSchema(trainListing, {
  fromDateTime: '2027-01-02 06:00:00',
  toDateTime: '2027-01-02 09:00:00',
  isSupportChooseSeat: true,
  Seats: [
    { seatType: 4, seatTypeName: '二等座', ticketPrice: 55.5, leftTicketNum: 20 },
    { seatType: 6, seatTypeName: '硬卧', ticketPrice: '130', leftTicketNum: 21, otherSeats: [{ sleeperType: 3, sleeperTypeName: '上铺', ticketPrice: 130 }, { sleeperType: 1, sleeperTypeName: '下铺', ticketPrice: 150 }] },
    { seatType: 98, seatTypeName: '无座', ticketPrice: 55.5, leftTicketNum: 0 },
  ],
  ...fields,
})!

it('shows the trains of the last requested day, whichever response arrives first', async () => {
  const answers: ((trains: TrainListing[]) => void)[] = []
  vi.mocked(queryLeftTicket).mockImplementation(() => new Promise(resolve => answers.push(resolve)))
  const { value, restart } = effectScope().run(() => useTrainsOfDay(() => ({ fromStation: '', toStation: '', fromDate: '', trainType: '' })))!
  const [first, second] = [restart(), restart()]
  const [today, tomorrow] = [train({ trainCode: 'G1' }), train({ trainCode: 'G2' })]
  // The second request is answered first; the late answer to the first one must then be ignored.
  answers[1]([tomorrow])
  await second
  answers[0]([today])
  await first
  expect(value.value).toEqual({ trains: [tomorrow] })
})

it('drops a coupon that no longer fits, and never calls a list empty that hasn\'t come', async () => {
  const [small, large] = [{ id: 1 }, { id: 2 }] as UserCoupon[]
  const load = vi.mocked(getUserCouponList).mockResolvedValue([small, large])
  // The fares must not be zero, because `useCoupons` then returns an empty list without calling
  // the API.
  const { list, selectedCoupon, open, restart } = effectScope().run(() => useCoupons(1, () => '100'))!
  const loaded = restart()
  expect(list.value).toBeUndefined()
  await loaded
  selectedCoupon.value = large
  await open()
  expect(selectedCoupon.value).toBe(large)
  load.mockResolvedValue([small])
  await open()
  expect(selectedCoupon.value).toBeUndefined()
  selectedCoupon.value = small
  // A failed `restart` leaves the list undefined, which the watcher treats as empty, so the
  // selection goes too.
  load.mockRejectedValue(Object.assign(new Error('lost'), { name: 'ApiError' }))
  await restart()
  expect([selectedCoupon.value, list.value]).toEqual([undefined, undefined])
})

it('lets the user select as many seats or berths as there are passengers', () => {
  const people = ref(2)
  const listing = train()
  const [second, sleeper, standing] = listing.Seats
  const choice = useSeatChoice(() => listing, () => people.value)
  expect(choice.missing()).toBe('请选择席别')
  choice.choose(second)
  ;['1A', '1C', '2D'].forEach(choice.toggle)
  // With two people, the third toggle pushes out the oldest seat, 1A. No berths exist for this
  // class, so each of the three types counts 0.
  expect(choice.request([1, 2], true)).toMatchObject({ chooseSeats: '1C2D', isChooseSeats: true, chooseSleeper: '000' })
  expect([choice.fareLine.value, String(choice.fares.value)]).toEqual(['¥55.5×2张', '111'])
  // Sold out, so `choose` returns early and the earlier class stays selected.
  choice.choose(standing)
  expect(choice.seat.value).toBe(second)
  people.value = 1
  // One person leaves one row, which drops 2D and keeps 1C.
  choice.shrink()
  expect(choice.codes.value).toEqual(['1C'])

  people.value = 3
  choice.choose(sleeper)
  // Three people allow three berths: one upper and two lower are counted, and the fourth tap is
  // refused.
  const [upper, lower] = choice.berths.value
  ;[upper, lower, lower, lower].forEach(choice.plus)
  expect(choice.missing()).toBeUndefined()
  // By type the order is lower, middle, upper, giving 2, 0, 1; as displayed it is upper, lower,
  // giving 1, 2.
  expect([choice.request([1, 2, 3], true).chooseSleeper, choice.request([1, 2, 3]).chooseSleeper]).toEqual(['201', '12'])
  expect(String(choice.fares.value)).toBe('430')
  people.value = 6
  choice.choose(second)
  // Six people get no seat map, so an empty seat selection counts as complete.
  expect([choice.hasMap.value, choice.missing()]).toEqual([false, undefined])
})

it('calculates totals to the cent and never below zero', () => {
  const total = (costs: Parameters<typeof sumTrainOrderCosts>[0]) => sumTrainOrderCosts(costs).toString()
  expect(total({ fares: 111, fees: 10, voucher: 10 })).toBe('111')
  expect(total({ fares: '0.1', fees: '0.2' })).toBe('0.3')
  // The voucher takes 9.5 down to 0 rather than to -10.5, and 5 less 3 leaves 2.
  expect(total({ fares: 9.5, fees: 5, voucher: 20, service: 3 })).toBe('2')
})

it('reads the state of orders with and without a ticket change', () => {
  const order = (fields: object) => tryParseWithSchema(trainOrder, { orderNo: 'T1', totalAmount: 121, ...fields })!
  expect(order({ orderStatus: 2 }).changePay).toBe(4)
  expect(trainOrderBannerOf(order({ orderStatus: '2' }))).toMatchObject({ title: '待支付', hasCountdown: true })
  expect(trainOrderBannerOf(order({ orderStatus: 8, changePay: 0 })).title).toBe('改签占座中99%')
  expect(trainOrderBannerOf(order({ orderStatus: 9, orderStatusName: '出票失败', unFinishedReason: '余票不足' }))).toMatchObject({ tone: 'bad', text: '余票不足' })
  // An amount of 0 is a real amount; only a missing one falls back to the total.
  expect([trainPaymentAmountOf(order({ changePay: 1 })), trainPaymentAmountOf(order({ changePay: 1, changePayAmount: 0 }))]).toEqual(['121', '0'])
})

it('formats times for travellers', () => {
  expect(['05:30', '00:45', '12:05'].map(formatRunTime)).toEqual(['05时30分', '45分', '12时05分'])
  expect(formatDurationBetween('2027-01-31 23:00:00', '2027-02-01 23:05:00')).toBe('1天5分')
  // Minutes wrap at 60, so 65 minutes show as 05; partial seconds are cut off and negative times
  // count as 0.
  expect([65 * 60_000, 599_999, -5].map(formatCountdown)).toEqual(['05分00秒', '09分59秒', '00分00秒'])
  expect([0, 20, 21].map(formatTicketsLeft)).toEqual(['无', '20张', '有票'])
})
