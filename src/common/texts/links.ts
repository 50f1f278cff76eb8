/**
 * Whether a text consists only of a URL. Two simple patterns check it, because a single one could take very long for
 * some texts.
 */
export function isURL(text: string): boolean {
  const [whole, head, tail] = /^https?:\/\/(.*[^a-z\d~/-])?([a-z\d~/-]+)$/i.exec(text) ?? []
  if (!whole)
    return false
  return head ? /^(?:[a-z\d~-]+[^a-z\d~-])+$/i.test(head) : /^[a-z\d~-][a-z\d~/-]{2,}$/i.test(tail)
}
