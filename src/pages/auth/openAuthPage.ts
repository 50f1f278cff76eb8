import { get_current_pages, jump_url } from '@/frame/navigation'

/**
 * Opens the sign-in page or the registration page. If that page is directly below this one, goes back to it instead, so
 * that the pages don't pile up.
 */
export function openAuthPage(page: 'index' | 'register', type?: string): void {
  const path = `pages/auth/${page}`
  if (get_current_pages() === path)
    jump_url()
  else
    jump_url(`/${path}`, { type })
}
