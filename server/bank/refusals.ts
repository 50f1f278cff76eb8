import { Refusal } from '../refusal'

/** What the user was shown isn't what it costs now: the app reads the price anew. */
const CHANGED = 409
export const priceChanged = () => new Refusal('价格已更新，请重新确认', CHANGED)
