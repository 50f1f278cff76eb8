import { getItem, setItem } from '@/store/cache'

declare module '@/store/cache' {
  interface Stored {
    /** Optional addresses that the server has answered: a 404 from there is a proxy's */
    answeredAddresses: string[]
  }
}

export const hasAnswered = (url: string): boolean => !!getItem('answeredAddresses')?.includes(url)

/** Remembers over restarts that the server has this address. */
export function rememberAnswered(url: string): void {
  if (!hasAnswered(url))
    setItem('answeredAddresses', [...getItem('answeredAddresses') ?? [], url])
}
