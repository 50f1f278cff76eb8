/** Whether a text is a web address and nothing else. Its last part and the rest are told apart once, so that no text makes it slow. */
export function isURL(text: string): boolean {
  const [whole, head, tail] = /^https?:\/\/(.*[^a-z\d~/-])?([a-z\d~/-]+)$/i.exec(text) ?? []
  if (!whole)
    return false
  return head ? /^(?:[a-z\d~-]+[^a-z\d~-])+$/i.test(head) : /^[a-z\d~-][a-z\d~/-]{2,}$/i.test(tail)
}
