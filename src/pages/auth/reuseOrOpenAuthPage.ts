import { get_current_pages, jump_url } from '@/frame/navigation'

/**
 * Switches between the sign-in page (`index`) and the registration page. If the other page is directly below this one,
 * goes back to it instead of opening it again, so that the pages don't pile up.
 */
export function reuseOrOpenAuthPage(page: 'index' | 'register', type?: string): void {
  const path = `pages/auth/${page}`
  if (get_current_pages() === path)
    jump_url()
  else
    jump_url(`/${path}`, { type })
}
