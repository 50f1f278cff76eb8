/**
 * What is wrong with the page in sight, measured as the eye and the finger meet it. Runs inside the browser,
 * so it holds everything that it needs.
 */
export function inspect(): string[] {
  const SMALLEST_TEXT = 12
  /** iPhones zoom into fields with smaller type. */
  const SMALLEST_FIELD = 16
  const SMALLEST_TARGET = 44
  /** Fewer letters before the dots tell nothing. */
  const FEWEST_LETTERS = 2.5

  const phone = document.querySelector('.phone')!.getBoundingClientRect()
  const faults = new Set<string>()
  const isSeen = (element: Element) => !element.closest('[inert]') && element.checkVisibility({ opacityProperty: true, visibilityProperty: true })
  const all = [...document.querySelectorAll('.phone *')].filter(isSeen)

  function nameOf(element: Element): string {
    const words = (element.getAttribute('aria-label') || element.getAttribute('placeholder') || element.textContent || '').trim().replace(/\s+/g, ' ').slice(0, 20)
    const kind = element.tagName.toLowerCase() + [...element.classList].slice(0, 2).map(one => `.${one}`).join('')
    const parent = element.parentElement
    return `${parent?.className && typeof parent.className === 'string' ? `.${parent.className.split(' ')[0]} > ` : ''}${kind} "${words}"`
  }

  /** Places lie on a map where the world has them, also close to each other: whoever wants one draws the map nearer. */
  const isPlace = (element: Element) => !!element.closest('.marker')

  interface Box { left: number, top: number, right: number, bottom: number }
  const common = (one: Box, other: Box): Box => ({
    left: Math.max(one.left, other.left),
    top: Math.max(one.top, other.top),
    right: Math.min(one.right, other.right),
    bottom: Math.min(one.bottom, other.bottom),
  })

  /** What the boxes around an element leave of it, and whether the rest can be scrolled to */
  function clipOf(element: Element) {
    let seen: Box = { left: -Infinity, top: -Infinity, right: Infinity, bottom: Infinity }
    const scrolls = { x: false, y: false }
    let dots = false
    for (let box: Element | null = element; box && !box.matches('.scroller, .phone'); box = box.parentElement) {
      const { overflowX, overflowY, textOverflow, webkitLineClamp, position } = getComputedStyle(box)
      if (overflowX !== 'visible' || overflowY !== 'visible') {
        const { left, top, right, bottom } = box.getBoundingClientRect()
        seen = common(seen, { left, top, right, bottom })
        scrolls.x ||= overflowX === 'auto' || overflowX === 'scroll'
        scrolls.y ||= overflowY === 'auto' || overflowY === 'scroll'
        dots ||= textOverflow === 'ellipsis' || webkitLineClamp !== 'none'
      }
      if (position === 'fixed')
        break
    }
    return { seen, scrolls, dots }
  }

  for (const element of all) {
    const { left, right, width, height } = element.getBoundingClientRect()
    if (!width || !height || (left >= phone.left - 2 && right <= phone.right + 2))
      continue
    const { seen } = clipOf(element.parentElement!)
    const isWider = Math.max(left, seen.left) < phone.left - 1 || Math.min(right, seen.right) > phone.right + 1
    // What is wholly beside the screen waits there for its turn.
    if (isWider && left < phone.right && right > phone.left)
      faults.add(`wider than the screen: ${nameOf(element)}`)
  }

  const texts = document.createTreeWalker(document.querySelector('.phone')!, NodeFilter.SHOW_TEXT)
  const lines: { element: Element, box: Box, size: number }[] = []
  while (texts.nextNode()) {
    const text = texts.currentNode
    const element = text.parentElement!
    if (!text.textContent!.trim() || !isSeen(element) || element.closest('svg, option, style, script'))
      continue
    const size = Number.parseFloat(getComputedStyle(element).fontSize)
    const range = document.createRange()
    range.selectNodeContents(text)
    const { seen, scrolls, dots } = clipOf(element)
    const rects = [...range.getClientRects()].filter(({ width, height }) => width > 1 && height > 1)
    if (rects.length && size < SMALLEST_TEXT - 0.01)
      faults.add(`type of ${size.toFixed(1)} px: ${nameOf(element)}`)
    for (const { left, top, right, bottom } of rects) {
      // The letters stand in the middle of the line.
      const half = Math.min(bottom - top, size) / 2
      const middle = (top + bottom) / 2
      const letters = { left, right, top: middle - half, bottom: middle + half }
      const rest = common(letters, seen)
      if (rest.right <= rest.left || rest.bottom <= rest.top)
        continue
      const isCut = (!scrolls.x && rest.right - rest.left < right - left - 2) || (!scrolls.y && rest.bottom - rest.top < half * 2 - size / 5)
      // A map goes on beyond its edge.
      if (isCut && !dots && !element.closest('.marker'))
        faults.add(`text cut off: ${nameOf(element)}`)
      else if (dots && rest.right - rest.left < Math.min(right - left - 2, size * FEWEST_LETTERS))
        faults.add(`hardly a letter left: ${nameOf(element)}`)
      lines.push({ element, box: rest, size })
    }
  }

  /** The broad thing above the page that an element belongs to: what it covers can be scrolled out from below it. */
  function layerOf(element: Element): Element | null {
    for (let box: Element | null = element; box && !box.matches('.scroller, .phone'); box = box.parentElement) {
      const { position } = getComputedStyle(box)
      if (['absolute', 'fixed', 'sticky'].includes(position) && box.getBoundingClientRect().width > phone.width / 2)
        return box
    }
    return null
  }
  lines.sort((one, other) => one.box.top - other.box.top)
  lines.forEach((one, at) => {
    for (let next = at + 1; next < lines.length && lines[next].box.top < one.box.bottom; next++) {
      const other = lines[next]
      const { left, right, top, bottom } = common(one.box, other.box)
      if (one.element !== other.element && !(isPlace(one.element) && isPlace(other.element)) && right - left > 2 && bottom - top > 2 && layerOf(one.element) === layerOf(other.element))
        faults.add(`text on text: ${nameOf(one.element)} and ${nameOf(other.element)}`)
    }
  })

  const FIELDS = 'input:not([type=checkbox], [type=radio], [type=file], [type=range]), textarea, [contenteditable=true]'
  for (const field of all.filter(element => element.matches(FIELDS))) {
    const size = Number.parseFloat(getComputedStyle(field).fontSize)
    if (size < SMALLEST_FIELD - 0.01)
      faults.add(`field with type of ${size.toFixed(1)} px: ${nameOf(field)}`)
  }

  const TARGETS = 'button, [role=button], [role=tab], [role=checkbox], [role=switch], [role=menuitem], input, textarea, select, a[href]'
  for (const target of all.filter(element => element.matches(TARGETS))) {
    // A link within a sentence is as high as its line.
    if (isPlace(target) || getComputedStyle(target).display === 'inline' || target.matches(':disabled, [aria-hidden=true] *'))
      continue
    target.scrollIntoView({ block: 'center', inline: 'nearest', behavior: 'instant' })
    const { left, top, right, bottom } = target.getBoundingClientRect()
    const [x, y] = [(left + right) / 2, (top + bottom) / 2]
    const isHit = (x: number, y: number) => {
      const hit = document.elementFromPoint(x, y)
      // Whoever touches the words beside a box means the box.
      return !!hit && (target.contains(hit) || !!hit.closest('label')?.contains(target))
    }
    if (!isHit(x, y))
      continue
    const reach = (x: number, y: number, across: number, down: number) => {
      let way = 0
      while (way < SMALLEST_TARGET && isHit(x + across * way, y + down * way))
        way++
      return way
    }
    const [before, after] = [reach(x, y, -1, 0), reach(x, y, 1, 0)]
    const width = Math.max(right - left, before + after - 1)
    // What stands in a row may leave room for the finger at its beginning only.
    const heights = [x, phone.left + SMALLEST_TARGET / 2].map(x => reach(x, y, 0, -1) + reach(x, y, 0, 1) - 1)
    const height = Math.max(bottom - top, ...heights)
    // A pixel may be lost at each edge.
    if (Math.min(width, height) < SMALLEST_TARGET - 2)
      faults.add(`too small to tap (${Math.round(width)} × ${Math.round(height)}): ${nameOf(target)}`)
  }
  // Whoever looks next finds the page as it opened, not with a row half below its bar.
  document.querySelectorAll('.phone .scroller').forEach(scroller => scroller.scrollTo(0, 0))
  return [...faults]
}
