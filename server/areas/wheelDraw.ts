import type { Routes } from '../kernel'

/** Nobody has a wheel running yet. */
export function wheelDraw(route: Routes) {
  route.get('/wheelDraw/perCheck', () => ({ status: 'false', msg: '暂无进行中的活动' }))
}
