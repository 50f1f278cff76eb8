import type {} from '@amap/amap-jsapi-types'
import { siteinfo } from '@/config/siteinfo'

type Kit = typeof AMap

const secured = window as Window & { _AMapSecurityConfig?: { serviceHost: string } | { securityJsCode: string } }

let kit: Promise<Kit> | undefined

async function load(): Promise<Kit> {
  const { default: loader } = await import('@amap/amap-jsapi-loader')
  const { mapKey: key, mapSecurity } = siteinfo
  secured._AMapSecurityConfig = mapSecurity.startsWith('http') ? { serviceHost: mapSecurity } : { securityJsCode: mapSecurity }
  try {
    return await loader.load({ key, version: '2.0', plugins: ['AMap.PlaceSearch', 'AMap.AutoComplete', 'AMap.Geocoder', 'AMap.Driving'] })
  }
  catch (error) {
    // It remembers a failure for good; the next map may have a connection.
    ;(loader as typeof loader & { reset: () => void }).reset()
    kit = undefined
    throw error
  }
}

/** The map service's own script; maps and places share it. */
export const loadKit = (): Promise<Kit> => kit ??= load()
