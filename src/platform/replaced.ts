import { onPhone } from './shell'

/** Whether the server gives away another version than the one that runs in this page */
async function isReplaced(): Promise<boolean> {
  const own = document.querySelector('script[type=module][src]')?.getAttribute('src')
  const response = await fetch(import.meta.env.BASE_URL, { cache: 'no-store' })
  return !!own && response.ok && !(await response.text()).includes(own)
}

/** Tells when a part of the app can't be loaded any more because a new version has taken its place. Phones have all parts. */
export function onReplaced(listener: () => unknown): void {
  if (onPhone)
    return
  window.addEventListener('vite:preloadError', () => isReplaced().then(replaced => replaced && listener(), () => {}))
}
