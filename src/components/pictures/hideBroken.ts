import { onNews } from '@/frame/news'

const broken = new Set<HTMLImageElement>()

/** A picture that can't be loaded leaves its empty place, without the browser's sign: `<img @error="hideBroken">` */
export function hideBroken({ target }: Event): void {
  const picture = target as HTMLImageElement
  picture.style.visibility = 'hidden'
  broken.forEach(one => one.isConnected || broken.delete(one))
  broken.add(picture)
}

/** The line may have been at fault. */
export function loadBrokenAgain(): void {
  for (const picture of broken) {
    picture.style.visibility = ''
    picture.setAttribute('src', picture.getAttribute('src')!)
  }
  broken.clear()
}
onNews('networkBack', loadBrokenAgain)
