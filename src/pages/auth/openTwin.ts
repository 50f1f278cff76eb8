import { get_current_pages, jump_url } from '@/frame/navigation'

/** Signing in and registering never pile up: the one that stands below is gone back to. */
export function openTwin(page: 'index' | 'register', type?: string): void {
  const path = `pages/auth/${page}`
  if (get_current_pages() === path)
    jump_url()
  else
    jump_url(`/${path}`, { type })
}
