/**
 * Returns the visual problems of the visible page, such as clipped text and targets that are too small to tap. Runs
 * inside the browser, so it can't use anything from outside.
 */
export function findLayoutProblems(): string[] {
  const SMALLEST_TEXT = 12
  /** iOS zooms into fields whose font is smaller than 16 px. */
  const MIN_FIELD_FONT_SIZE = 16
  const SMALLEST_TARGET = 44
  /** Text with fewer than 2.5 letters before its ellipsis is unreadable. */
  const MIN_LETTERS = 2.5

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

  /** Map markers may overlap, because their positions are given and users can zoom in. */
  const isMapMarker = (element: Element) => !!element.closest('.marker')

  interface Box { left: number, top: number, right: number, bottom: number }
  const common = (one: Box, other: Box): Box => ({
    left: Math.max(one.left, other.left),
    top: Math.max(one.top, other.top),
    right: Math.min(one.right, other.right),
    bottom: Math.min(one.bottom, other.bottom),
  })

  /** Returns the visible part of an element, and whether scrolling can reveal the rest. */
  function clippingOf(element: Element) {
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
    const { seen } = clippingOf(element.parentElement!)
    const isWider = Math.max(left, seen.left) < phone.left - 1 || Math.min(right, seen.right) > phone.right + 1
    // Elements completely outside the screen can be scrolled into view.
    if (isWider && left < phone.right && right > phone.left)
      faults.add(`wider than the screen: ${nameOf(element)}`)
  }

  const texts = document.createTreeWalker(document.querySelector('.phone')!, NodeFilter.SHOW_TEXT)
  const lines: { element: Element, box: Box, size: number }[] = []
  while (texts.nextNode()) {
    const text = texts.currentNode
    const element = text.parentElement!
    // The names of the prize wheel's winners move across the edges of the screen.
    if (!text.textContent!.trim() || !isSeen(element) || element.closest('svg, option, style, script, .ticker'))
      continue
    const size = Number.parseFloat(getComputedStyle(element).fontSize)
    const range = document.createRange()
    range.selectNodeContents(text)
    const { seen, scrolls, dots } = clippingOf(element)
    const rects = [...range.getClientRects()].filter(({ width, height }) => width > 1 && height > 1)
    if (rects.length && size < SMALLEST_TEXT - 0.01)
      faults.add(`type of ${size.toFixed(1)} px: ${nameOf(element)}`)
    for (const { left, top, right, bottom } of rects) {
      // The rectangle can be higher than the letters. Assumes that they are in its vertical middle.
      const half = Math.min(bottom - top, size) / 2
      const middle = (top + bottom) / 2
      const letters = { left, right, top: middle - half, bottom: middle + half }
      const rest = common(letters, seen)
      if (rest.right <= rest.left || rest.bottom <= rest.top)
        continue
      const isCut = (!scrolls.x && rest.right - rest.left < right - left - 2) || (!scrolls.y && rest.bottom - rest.top < half * 2 - size / 5)
      // The labels of map markers may be cut off, because a map continues outside its frame.
      if (isCut && !dots && !element.closest('.marker'))
        faults.add(`text cut off: ${nameOf(element)}`)
      else if (dots && rest.right - rest.left < Math.min(right - left - 2, size * MIN_LETTERS))
        faults.add(`hardly a letter left: ${nameOf(element)}`)
      lines.push({ element, box: rest, size })
    }
  }

  /**
   * Returns the bar or sheet that contains an element. Content below a bar or sheet can be scrolled out from under it.
   */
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
      if (one.element !== other.element && !(isMapMarker(one.element) && isMapMarker(other.element)) && right - left > 2 && bottom - top > 2 && layerOf(one.element) === layerOf(other.element))
        faults.add(`text on text: ${nameOf(one.element)} and ${nameOf(other.element)}`)
    }
  })

  const FIELDS = 'input:not([type=checkbox], [type=radio], [type=file], [type=range]), textarea, [contenteditable=true]'
  for (const field of all.filter(element => element.matches(FIELDS))) {
    const size = Number.parseFloat(getComputedStyle(field).fontSize)
    if (size < MIN_FIELD_FONT_SIZE - 0.01)
      faults.add(`field with type of ${size.toFixed(1)} px: ${nameOf(field)}`)
  }

  const TARGETS = 'button, [role=button], [role=tab], [role=checkbox], [role=switch], [role=menuitem], input, textarea, select, a[href]'
  for (const target of all.filter(element => element.matches(TARGETS))) {
    // Links within a sentence are only as high as the line.
    if (isMapMarker(target) || getComputedStyle(target).display === 'inline' || target.matches(':disabled, [aria-hidden=true] *'))
      continue
    target.scrollIntoView({ block: 'center', inline: 'nearest', behavior: 'instant' })
    const { left, top, right, bottom } = target.getBoundingClientRect()
    const [x, y] = [(left + right) / 2, (top + bottom) / 2]
    const isHit = (x: number, y: number) => {
      const hit = document.elementFromPoint(x, y)
      // A tap on the label of a checkbox also counts.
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
    // Other elements in a list row may cover the target's middle, so its height is also measured near the left edge.
    const heights = [x, phone.left + SMALLEST_TARGET / 2].map(x => reach(x, y, 0, -1) + reach(x, y, 0, 1) - 1)
    const height = Math.max(bottom - top, ...heights)
    // Allows one pixel of rounding at each edge.
    if (Math.min(width, height) < SMALLEST_TARGET - 2)
      faults.add(`too small to tap (${Math.round(width)} × ${Math.round(height)}): ${nameOf(target)}`)
  }
  // Scrolls back, so that the following checks see the page as it opened.
  document.querySelectorAll('.phone .scroller').forEach(scroller => scroller.scrollTo(0, 0))
  return [...faults]
}
