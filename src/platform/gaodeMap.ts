import type { Position } from './position'
import { openExternalBrowser } from './browser'
import { launchAppForUrl } from './launchAppForUrl'
import { platform } from './platform'

function createAppUrl(from: Position | undefined, to: Position, name: string): string {
  const query = `${from ? `slat=${from.latitude}&slon=${from.longitude}&` : ''}dlat=${to.latitude}&dlon=${to.longitude}&dname=${encodeURIComponent(name)}&dev=0&t=0`
  return platform === 'ios' ? `iosamap://path?sourceApplication=Mivora&sid=&${query}` : `amapuri://route/plan/?sourceApplication=Mivora&${query}`
}

function createWebUrl(from: Position | undefined, to: Position, name: string): string {
  const point = ({ longitude, latitude }: Position, label: string) => encodeURIComponent(`${longitude},${latitude},${label.replaceAll(',', ' ')}`)
  return `https://uri.amap.com/navigation?${from ? `from=${point(from, '我的位置')}&` : ''}to=${point(to, name)}&mode=car&src=Mivora&coordinate=gaode`
}

/**
 * Opens the route to a place in the map app, or on its website if the app isn't installed. Without `from`, the route
 * starts at the user's position.
 */
export async function openGaodeMap(from: Position | undefined, to: Position, name: string): Promise<void> {
  const opened = platform !== 'web' && await launchAppForUrl(createAppUrl(from, to, name))
  if (!opened)
    openExternalBrowser(createWebUrl(from, to, name))
}
