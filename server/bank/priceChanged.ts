import { Refusal } from '../refusal'

/** The price has changed since the app displayed it; on this code the app reloads it. */
const PRICE_CHANGED = 409
export const createPriceChangedRefusal = () => new Refusal('价格已更新，请重新确认', PRICE_CHANGED)
