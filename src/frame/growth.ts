/** Calls back when a box that scrolls, or one of the parts in it, changes its size. Returns the function that stops it. */
export function onGrowth(box: HTMLElement, changed: () => void): () => void {
  const sizes = new ResizeObserver(changed)
  const followParts = () => [box, ...box.children].forEach(part => sizes.observe(part))
  // Parts come and go.
  const parts = new MutationObserver(followParts)
  parts.observe(box, { childList: true })
  followParts()
  return () => {
    parts.disconnect()
    sizes.disconnect()
  }
}
