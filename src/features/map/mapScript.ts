import type {} from '@amap/amap-jsapi-types'
import { siteinfo } from '@/config/siteinfo'

type MapApi = typeof AMap

const windowWithKey = window as Window & { _AMapSecurityConfig?: { serviceHost: string } | { securityJsCode: string } }

let loadedScript: Promise<MapApi> | undefined

async function loadScript(): Promise<MapApi> {
  const { default: loader } = await import('@amap/amap-jsapi-loader')
  const { mapKey: key, mapSecurity } = siteinfo
  windowWithKey._AMapSecurityConfig = mapSecurity.startsWith('http') ? { serviceHost: mapSecurity } : { securityJsCode: mapSecurity }
  try {
    return await loader.load({ key, version: '2.0', plugins: ['AMap.PlaceSearch', 'AMap.AutoComplete', 'AMap.Geocoder', 'AMap.Driving'] })
  }
  catch (error) {
    // The script's loader remembers a failure. Without the reset, later attempts would fail, too.
    ;(loader as typeof loader & { reset: () => void }).reset()
    loadedScript = undefined
    throw error
  }
}

/** Loads the map service's script, once for all maps and place searches. */
export const loadMapScript = (): Promise<MapApi> => loadedScript ??= loadScript()
