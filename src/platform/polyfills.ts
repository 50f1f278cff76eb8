/**
 * Adds the given functions to `owner` if the web view lacks them. The oldest supported web view is in
 * `capacitor.config.ts`.
 */
function polyfill(owner: object, missing: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(missing)) {
    if (!(name in owner))
      Object.defineProperty(owner, name, { value, configurable: true, writable: true })
  }
}

type Test = (item: unknown, place: number, list: unknown[]) => unknown

function at(this: ArrayLike<unknown>, place: number) {
  return this[place < 0 ? this.length + place : place]
}

function findLastIndex(this: unknown[], test: Test) {
  let place = this.length - 1
  while (place >= 0 && !test(this[place], place, this))
    place--
  return place
}

polyfill(Array.prototype, {
  at,
  findLastIndex,
  findLast(this: unknown[], test: Test) {
    return this[findLastIndex.call(this, test)]
  },
  toReversed(this: unknown[]) {
    return [...this].reverse()
  },
  toSorted(this: unknown[], order?: (one: unknown, other: unknown) => number) {
    return [...this].sort(order)
  },
})
polyfill(String.prototype, { at })
polyfill(Object, { hasOwn: (owner: object, name: PropertyKey) => Object.prototype.hasOwnProperty.call(owner, name) })
polyfill(AbortSignal, {
  timeout(ms: number) {
    const request = new AbortController()
    setTimeout(() => request.abort(), ms)
    return request.signal
  },
})
polyfill(AbortSignal.prototype, {
  throwIfAborted(this: AbortSignal) {
    if (this.aborted)
      throw new DOMException('aborted', 'AbortError')
  },
})
polyfill(crypto, {
  randomUUID: () => [...crypto.getRandomValues(new Uint8Array(16))]
    .map((byte, place) => (place === 6 ? byte & 15 | 64 : place === 8 ? byte & 63 | 128 : byte).toString(16).padStart(2, '0') + ([3, 5, 7, 9].includes(place) ? '-' : ''))
    .join(''),
})
