import type { Position } from '@/platform/position'
import { ref, shallowRef } from 'vue'
import { PERMISSION_CARD_INDEX, withPermission } from '@/frame/above/permissions'
import { getDevicePosition } from '@/platform/position'

/** Longest wait for the position on pages that work without it; indoors many phones take longer. */
const POSITION_TIMEOUT_MS = 1500

/**
 * The user's position. It's undefined until the page calls `find` or `findQuickly`, which also request the permission
 * if necessary. `missing`: the permission was refused, or the position couldn't be determined
 */
export function useOwnPositionFinder() {
  const position = shallowRef<Position>()
  const missing = ref(false)

  async function find(): Promise<Position | undefined> {
    missing.value = false
    position.value = await withPermission(PERMISSION_CARD_INDEX.position, getDevicePosition).catch((error) => {
      console.debug('position', error.message)
      return undefined
    })
    missing.value = !position.value
    return position.value
  }

  /**
   * Requests the position, but waits only a moment for it. If it's found later, calls `onLate`, because the page has
   * continued without it.
   */
  async function findQuickly(onLate: () => void): Promise<void> {
    let isWaiting = true
    const finding = find().then(found => void (found && !isWaiting && onLate()))
    await Promise.race([finding, new Promise(resolve => setTimeout(resolve, POSITION_TIMEOUT_MS))])
    isWaiting = false
  }

  return { position, missing, find, findQuickly }
}
