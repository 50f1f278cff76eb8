import type { Position } from '@/platform/position'
import { ref, shallowRef } from 'vue'
import { CARD, withPermission } from '@/frame/above/permissions'
import { readPosition } from '@/platform/position'

/** So long a page that has something to show without it waits for the position; indoors many phones look for it longer. */
const PATIENCE_MS = 1500

/** Where the user is, asked for once a page. `missing`: refused, or the device doesn't know; `find` tries again. */
export function useOwnPosition() {
  const position = shallowRef<Position>()
  const missing = ref(false)

  async function find(): Promise<Position | undefined> {
    missing.value = false
    position.value = await withPermission(CARD.position, readPosition).catch((error) => {
      console.debug('position', error.message)
      return undefined
    })
    missing.value = !position.value
    return position.value
  }

  /** Waits a moment. Who takes longer to find or to allow it is `late`: then the page has gone on without it. */
  async function findSoon(late: () => void): Promise<void> {
    let isWaiting = true
    const finding = find().then(found => void (found && !isWaiting && late()))
    await Promise.race([finding, new Promise(resolve => setTimeout(resolve, PATIENCE_MS))])
    isWaiting = false
  }

  return { position, missing, find, findSoon }
}
