import { removeItem, setItem } from '@/store/cache'
import { ENTRY_PAGE } from './stack/routes'

/**
 * A picture of the entry page as it stands on the screen. `index.html` draws it at the next start, before the app's own
 * script has run; the app then takes its place. It holds texts as texts, never as markup.
 */

/** A text, or an element with its attributes and what it holds */
type Drawn = string | [tag: string, attributes: Record<string, string>, ...inside: Drawn[]]

interface Picture {
  /** The app's script, whose styles fit: another version draws anew. */
  script: string
  address: string
  /** The screen that it was drawn for, and the size of its type */
  screen: string
  type: string
  drawn: Drawn
}

declare module '@/store/cache' {
  interface Stored {
    firstPicture: Owned<Picture>
  }
}

declare global {
  interface Window {
    /** Where the user tapped before the app stood */
    tapped?: { x: number, y: number }
  }
}

/** A page that another one hides is drawn as it will look. */
function attributesOf(element: Element): Record<string, string> {
  const attributes = Object.fromEntries([...element.attributes].map(({ name, value }) => [name, value]))
  if (element.matches('[data-page]')) {
    delete attributes.inert
    attributes.class = attributes.class.replace(/ hidden\b/, '')
  }
  return attributes
}

/** What lies beside the screen isn't drawn; a box without a size may hold others. */
function isOutside(element: Element, screen: DOMRect): boolean {
  const { top, right, bottom, left, width, height } = element.getBoundingClientRect()
  return width * height > 0 && (top >= screen.bottom || bottom <= screen.top || left >= screen.right || right <= screen.left)
}

function draw(node: Node, screen: DOMRect): Drawn[] {
  if (node instanceof Text)
    return [node.data]
  if (!(node instanceof Element) || isOutside(node, screen))
    return []
  return [[node.localName, attributesOf(node), ...[...node.childNodes].flatMap(inside => draw(inside, screen))]]
}

/** Keeps how the entry page looks for the next start; one that was scrolled begins without a picture. */
export function keepPicture(owner: number): void {
  const page = document.querySelector(`[data-page="${ENTRY_PAGE.slice(1)}"]`)
  const app = document.querySelector('#app')!
  const isScrolled = !page || [...page.querySelectorAll('div')].some(({ scrollTop, scrollLeft }) => scrollTop || scrollLeft)
  if (isScrolled)
    return removeItem('firstPicture')
  let [drawn] = draw(page, app.firstElementChild!.getBoundingClientRect())
  for (let box = page.parentElement!; box !== app; box = box.parentElement!)
    drawn = [box.localName, attributesOf(box), drawn]
  setItem('firstPicture', {
    owner,
    value: {
      script: document.querySelector<HTMLScriptElement>('script[type=module]')!.src,
      address: `#${ENTRY_PAGE}`,
      screen: `${innerWidth} ${innerHeight}`,
      type: document.documentElement.style.cssText,
      drawn,
    },
  })
}

const LONGEST_FRAME_MS = 100

/** Resolves when the picture that stands is on its way to the screen; a page that nobody sees has no frames. */
export async function pictureSeen(): Promise<void> {
  if (document.hidden || !document.querySelector('#app')!.hasChildNodes())
    return
  await new Promise<void>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve))
    setTimeout(resolve, LONGEST_FRAME_MS)
  })
}

/** Who tapped on the picture meant what stands there now. */
export function repeatTap(): void {
  if (window.tapped)
    document.elementFromPoint(window.tapped.x, window.tapped.y)?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
}
