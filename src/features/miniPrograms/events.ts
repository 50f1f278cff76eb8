import type { GoodsContext } from '@/features/chats/goodsChat'
import { MINI_PROGRAMS } from '@/common/miniPrograms'
import { pickFieldsFromJson } from '@/common/schema'
import { openGoodsChat } from '@/features/chats/goodsChat'
import { createBillForMiniProgram } from '@/features/payment/miniProgramBills'
import { emitAppEvent } from '@/frame/appEvents'
import { jump_url } from '@/frame/navigation'
import { wrapWithQuorvelAccountCheck } from '@/session/linkedAccount'
import { get_kvt_user } from '@/session/records'
import { getAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { PAYMENT_SPECIES } from '@/wire/bank'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The user has completed a task in the mini program of the sister platform: the page with the tasks reloads. */
    get_receiveTaskCallHost: void
  }
}

type Data = Record<string, unknown>
/** Handles an event of a mini program. `close` closes the mini program that sent it. */
type EventHandler = (data: Data, close: () => void) => unknown

/** Reads the fields of an event that may be passed in page URLs; nothing else of it gets into them. */
const readParams = (data: Data) => pickFieldsFromJson(data, { type: 'text', payAmount: 'number', finalPrice: 'number', money: 'number', chatId: 'number' }) ?? {}

const share = (page: string): EventHandler => data => jump_url(`/pages/share/${page}`, {}, undefined, data)

/** Opens the payment page. The order is passed to it directly, so that it doesn't appear in URLs and logs. */
const pay = (order: Data, params: { species: typeof PAYMENT_SPECIES.hotel | typeof PAYMENT_SPECIES.idleGoods, money?: number, type?: string }): void =>
  jump_url('/pages/choose_payment/choose_payment', params, undefined, createBillForMiniProgram(params.species, order))

async function closeIfRegistered(close: () => void): Promise<void> {
  if ((await get_kvt_user(true)).kvtUsername)
    close()
}

const delMiniProgram: EventHandler = (_, close) => close()

/** The events that each mini program may send to the app, by the mini program's id; all others are ignored. */
const EVENT_HANDLERS: Record<string, Record<string, EventHandler>> = {
  [MINI_PROGRAMS.charity]: { delMiniProgram, share: share('public_welfare') },
  [MINI_PROGRAMS.wheel]: { delMiniProgram, share: share('turntable') },
  [MINI_PROGRAMS.sisterPlatform]: {
    delMiniProgram,
    register: (_, close) => closeIfRegistered(close),
    receiveTaskCallHost: () => emitAppEvent('get_receiveTaskCallHost'),
  },
  [MINI_PROGRAMS.hotel]: {
    delMiniProgram,
    share: share('hotel'),
    voucher: wrapWithQuorvelAccountCheck(() => jump_url('/pages/gongfen_mall/index')),
    useVoucher: data => jump_url('/pages/ticket/index', { CouponType: readParams(data).type }),
    manageBank: data => jump_url('/pages/bank_card/index', { type: readParams(data).type }),
    pay: data => pay(data, { species: PAYMENT_SPECIES.hotel, money: readParams(data).payAmount }),
  },
  [MINI_PROGRAMS.idleGoods]: {
    delMiniProgram,
    share: share('leave_unused'),
    pay: data => pay(data, { species: PAYMENT_SPECIES.idleGoods, money: readParams(data).finalPrice }),
    withdrawal: data => pay(data, { type: 'withdrawal', species: PAYMENT_SPECIES.idleGoods, money: readParams(data).money }),
    chat: (data, close) => readParams(data).chatId && openGoodsChat(data as GoodsContext, close),
  },
  [MINI_PROGRAMS.pointsMall]: {
    share(data, close) {
      const { user } = useUser()
      share('gongfen_mall')({ ...data, icon: getAvatar(user?.id), userName: user?.name }, close)
    },
  },
}

export async function handleEventFromMiniProgram(id: string, name: unknown, data: unknown, close: () => void): Promise<void> {
  const handlers = EVENT_HANDLERS[id] ?? {}
  if (typeof name === 'string' && Object.hasOwn(handlers, name))
    await handlers[name](data !== null && typeof data === 'object' ? data as Data : {}, close)
}
