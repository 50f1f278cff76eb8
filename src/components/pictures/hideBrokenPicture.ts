import { onAppEvent } from '@/frame/appEvents'

const broken = new Set<HTMLImageElement>()

/**
 * Hides a picture that failed to load, instead of showing the browser's icon for broken images, until
 * `reloadBrokenPictures` loads it again: `<img @error="hideBrokenPicture">`
 */
export function hideBrokenPicture({ target }: Event): void {
  const picture = target as HTMLImageElement
  picture.style.visibility = 'hidden'
  // The element may get another URL, for example when a list is refreshed.
  picture.addEventListener('load', () => picture.style.visibility = '', { once: true })
  broken.forEach(one => one.isConnected || broken.delete(one))
  broken.add(picture)
}

/** Shows and loads all pictures again that `hideBrokenPicture` has hidden, for example when the network is back. */
export function reloadBrokenPictures(): void {
  for (const picture of broken) {
    picture.style.visibility = ''
    picture.setAttribute('src', picture.getAttribute('src')!)
  }
  broken.clear()
}
onAppEvent('networkBack', reloadBrokenPictures)
