import type { GoodsContext } from '@/features/chats/goods'
import { MINI_PROGRAMS } from '@/common/miniPrograms'
import { readFields } from '@/common/read'
import { chatAboutGoods } from '@/features/chats/goods'
import { billOfProgram } from '@/features/payment/programBills'
import { jump_url } from '@/frame/navigation'
import { raise } from '@/frame/news'
import { whenBound } from '@/session/bound'
import { get_kvt_user } from '@/session/records'
import { getAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { SPECIES } from '@/wire/bank'

declare module '@/frame/news' {
  interface News {
    /** A task of the sister platform has been done. */
    get_receiveTaskCallHost: void
  }
}

type Data = Record<string, unknown>
/** `close` ends the service that speaks. */
type Answer = (data: Data, close: () => void) => unknown

/** What goes into an address is one short value each. */
const known = (data: Data) => readFields(data, { type: 'text', payAmount: 'number', finalPrice: 'number', money: 'number', chatId: 'number' }) ?? {}

const share = (page: string): Answer => data => jump_url(`/pages/share/${page}`, {}, undefined, data)

/** The order itself is handed over: it stands in no address and no log. */
const pay = (order: Data, params: { species: typeof SPECIES.hotel | typeof SPECIES.idleGoods, money?: number, type?: string }): void =>
  jump_url('/pages/choose_payment/choose_payment', params, undefined, billOfProgram(params.species, order))

async function registered(close: () => void): Promise<void> {
  if ((await get_kvt_user(true)).kvtUsername)
    close()
}

const delMiniProgram: Answer = (_, close) => close()

/** What each service may ask of the app; anything else is left unheard. */
const EVENTS: Record<string, Record<string, Answer>> = {
  [MINI_PROGRAMS.charity]: { delMiniProgram, share: share('public_welfare') },
  [MINI_PROGRAMS.wheel]: { delMiniProgram, share: share('turntable') },
  [MINI_PROGRAMS.sisterPlatform]: {
    delMiniProgram,
    register: (_, close) => registered(close),
    receiveTaskCallHost: () => raise('get_receiveTaskCallHost'),
  },
  [MINI_PROGRAMS.hotel]: {
    delMiniProgram,
    share: share('hotel'),
    voucher: whenBound(() => jump_url('/pages/gongfen_mall/index')),
    useVoucher: data => jump_url('/pages/ticket/index', { CouponType: known(data).type }),
    manageBank: data => jump_url('/pages/bank_card/index', { type: known(data).type }),
    pay: data => pay(data, { species: SPECIES.hotel, money: known(data).payAmount }),
  },
  [MINI_PROGRAMS.idleGoods]: {
    delMiniProgram,
    share: share('leave_unused'),
    pay: data => pay(data, { species: SPECIES.idleGoods, money: known(data).finalPrice }),
    withdrawal: data => pay(data, { type: 'withdrawal', species: SPECIES.idleGoods, money: known(data).money }),
    chat: (data, close) => known(data).chatId && chatAboutGoods(data as GoodsContext, close),
  },
  [MINI_PROGRAMS.pointsMall]: {
    share(data, close) {
      const { user } = useUser()
      share('gongfen_mall')({ ...data, icon: getAvatar(user?.id), userName: user?.name }, close)
    },
  },
}

export async function hearProgram(id: string, name: unknown, data: unknown, close: () => void): Promise<void> {
  const answers = EVENTS[id] ?? {}
  if (typeof name === 'string' && Object.hasOwn(answers, name))
    await answers[name](data !== null && typeof data === 'object' ? data as Data : {}, close)
}
