import type { Routes } from '../kernel'
import type { WheelActivity, WheelReply } from '@/wire/wheelDraw'

/** Nobody has a wheel running yet. */
export function wheelDraw(route: Routes) {
  route.get('/wheelDraw/perCheck', (): WheelReply<WheelActivity> => ({ status: 'false', msg: '暂无进行中的活动' }))
}
