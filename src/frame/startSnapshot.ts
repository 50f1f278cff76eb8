import { removeItem, setItem } from '@/store/cache'
import { ENTRY_PAGE } from './stack/routes'

/**
 * A snapshot of the entry page. `index.html` displays it at the next start until the app has loaded. It is built from
 * elements and text nodes, never from HTML.
 */

/** A text, or an element with attributes and children */
type SnapshotNode = string | [tag: string, attributes: Record<string, string>, ...inside: SnapshotNode[]]

interface Snapshot {
  /** URL of the app's script. A snapshot of another version isn't used, because its styles may differ. */
  script: string
  address: string
  /** The screen size and font size of the snapshot */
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
    /** The position of a tap before the app has loaded */
    tapped?: { x: number, y: number }
  }
}

/** Copies attributes, without those that hide a covered page. */
function attributesOf(element: Element): Record<string, string> {
  const attributes = Object.fromEntries([...element.attributes].map(({ name, value }) => [name, value]))
  if (element.matches('[data-page]')) {
    delete attributes.inert
    attributes.class = attributes.class.replace(/ hidden\b/, '')
  }
  return attributes
}

/** Whether an element is outside the screen. Elements without a size may have visible children. */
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

/** Saves a snapshot of the entry page for the next start, unless it is scrolled. */
export function saveSnapshot(owner: number): void {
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

/** Resolves when the snapshot has been painted. Hidden pages aren't painted. */
export async function waitForSnapshot(): Promise<void> {
  if (document.hidden || !document.querySelector('#app')!.hasChildNodes())
    return
  await new Promise<void>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve))
    setTimeout(resolve, FRAME_TIMEOUT_MS)
  })
}

/** Repeats a tap on the snapshot on the real page. */
export function repeatEarlyTap(): void {
  if (window.tapped)
    document.elementFromPoint(window.tapped.x, window.tapped.y)?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
}
