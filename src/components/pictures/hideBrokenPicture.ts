import { onAppEvent } from '@/frame/appEvents'

const broken = new Set<HTMLImageElement>()

/** Hides a picture that failed to load, instead of the browser's icon for broken images: `<img @error="hideBrokenPicture">` */
export function hideBrokenPicture({ target }: Event): void {
  const picture = target as HTMLImageElement
  picture.style.visibility = 'hidden'
  broken.forEach(one => one.isConnected || broken.delete(one))
  broken.add(picture)
}

/** Loads broken pictures again when the network is back. */
export function reloadBrokenPictures(): void {
  for (const picture of broken) {
    picture.style.visibility = ''
    picture.setAttribute('src', picture.getAttribute('src')!)
  }
  broken.clear()
}
onAppEvent('networkBack', reloadBrokenPictures)
