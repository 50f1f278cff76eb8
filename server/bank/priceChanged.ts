import { PRICE_CHANGED } from '@/wire/bank'
import { Refusal } from '../refusal'

export const createPriceChangedRefusal = () => new Refusal('价格已更新，请重新确认', PRICE_CHANGED)
