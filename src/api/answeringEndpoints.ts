import { getItem, setItem } from '@/store/cache'

declare module '@/store/cache' {
  interface StoredValues {
    /**
     * Optional endpoints that the server has answered before. A later 404 comes from a proxy, not from a missing
     * endpoint.
     */
    answeredAddresses: string[]
  }
}

export const hasEndpointAnswered = (url: string): boolean => !!getItem('answeredAddresses')?.includes(url)

/** Remembers across restarts that the server has the optional endpoint `url`. */
export function markEndpointAnswered(url: string): void {
  if (!hasEndpointAnswered(url))
    setItem('answeredAddresses', [...getItem('answeredAddresses') ?? [], url])
}
