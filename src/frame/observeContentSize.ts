/**
 * Calls `changed` when a scrolling element or one of its children changes its size. Returns a function that stops
 * observing.
 */
export function observeContentSize(box: HTMLElement, changed: () => void): () => void {
  const sizeObserver = new ResizeObserver(changed)
  const observeParts = () => [box, ...box.children].forEach(part => sizeObserver.observe(part))
  // Also observe children that are added later.
  const childObserver = new MutationObserver(observeParts)
  childObserver.observe(box, { childList: true })
  observeParts()
  return () => {
    childObserver.disconnect()
    sizeObserver.disconnect()
  }
}
