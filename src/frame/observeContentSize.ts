/** Calls `changed` when a scrolling element or one of its children changes its size. Returns a function that stops observing. */
export function observeContentSize(box: HTMLElement, changed: () => void): () => void {
  const sizes = new ResizeObserver(changed)
  const followParts = () => [box, ...box.children].forEach(part => sizes.observe(part))
  // Children may be added and removed.
  const parts = new MutationObserver(followParts)
  parts.observe(box, { childList: true })
  followParts()
  return () => {
    parts.disconnect()
    sizes.disconnect()
  }
}
