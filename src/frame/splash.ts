import { removeItem, setItem } from '@/store/cache'
import { ENTRY_PAGE } from './stack/routes'

/**
 * A snapshot of the chat tab as it was last displayed. At the next start, `index.html` shows it until the app has
 * loaded. It is built from elements and text nodes, never from HTML, so its texts can't become markup.
 */

/** A text, or an element with its tag name, attributes and children */
type SnapshotNode = string | [tag: string, attributes: Record<string, string>, ...inside: SnapshotNode[]]

interface Snapshot {
  /**
   * URL of the app's main script. `index.html` ignores a snapshot of another version of the app, whose styles may
   * differ.
   */
  script: string
  address: string
  /**
   * The window size in which the snapshot was taken; in any other size it isn't shown. `type` holds the styles for the
   * text size.
   */
  screen: string
  type: string
  drawn: SnapshotNode
}

declare module '@/store/cache' {
  interface StoredValues {
    firstPicture: Owned<Snapshot>
  }
}

declare global {
  interface Window {
    /** Where the user tapped the snapshot before the app had loaded */
    tapped?: { x: number, y: number }
  }
}

/**
 * Returns an element's attributes, without those that would hide the page in the snapshot because another page covers
 * it now.
 */
function attributesOf(element: Element): Record<string, string> {
  const attributes = Object.fromEntries([...element.attributes].map(({ name, value }) => [name, value]))
  if (element.matches('[data-page]')) {
    delete attributes.inert
    attributes.class = attributes.class.replace(/ hidden\b/, '')
  }
  return attributes
}

/**
 * Whether an element is outside the screen, so that the snapshot can omit it. Elements without a size count as inside,
 * because they may have visible children.
 */
function isOutside(element: Element, screen: DOMRect): boolean {
  const { top, right, bottom, left, width, height } = element.getBoundingClientRect()
  return width * height > 0 && (top >= screen.bottom || bottom <= screen.top || left >= screen.right || right <= screen.left)
}

function createNodes(node: Node, screen: DOMRect): SnapshotNode[] {
  if (node instanceof Text)
    return [node.data]
  if (!(node instanceof Element) || isOutside(node, screen))
    return []
  return [[node.localName, attributesOf(node), ...[...node.childNodes].flatMap(inside => createNodes(inside, screen))]]
}

/** Saves a snapshot of the chat tab for the next start. If the tab is scrolled, removes the saved snapshot instead. */
export function saveChatTabAsSplash(owner: number): void {
  const page = document.querySelector(`[data-page="${ENTRY_PAGE.slice(1)}"]`)
  const app = document.querySelector('#app')!
  const isScrolled = !page || [...page.querySelectorAll('div')].some(({ scrollTop, scrollLeft }) => scrollTop || scrollLeft)
  if (isScrolled)
    return removeItem('firstPicture')
  let [drawn] = createNodes(page, app.firstElementChild!.getBoundingClientRect())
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

const FRAME_TIMEOUT_MS = 100

/**
 * Resolves when the browser has painted the snapshot. Resolves at once if there is none, or if the browser tab is in
 * the background, where nothing is painted.
 */
export async function waitUntilSplashPainted(): Promise<void> {
  if (document.hidden || !document.querySelector('#app')!.hasChildNodes())
    return
  await new Promise<void>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve))
    setTimeout(resolve, FRAME_TIMEOUT_MS)
  })
}

/** If the user tapped the snapshot before the app had loaded, repeats the tap at the same place on the real page. */
export function repeatEarlyTap(): void {
  if (window.tapped)
    document.elementFromPoint(window.tapped.x, window.tapped.y)?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
}
