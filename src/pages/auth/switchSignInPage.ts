import { get_current_pages, jump_url } from '@/frame/navigation'

/** Switches between sign-in and registration. Returns to the other page if it is below, so that they don't pile up. */
export function switchSignInPage(page: 'index' | 'register', type?: string): void {
  const path = `pages/auth/${page}`
  if (get_current_pages() === path)
    jump_url()
  else
    jump_url(`/${path}`, { type })
}
