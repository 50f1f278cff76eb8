import type { Position } from '@/platform/position'
import { ref, shallowRef } from 'vue'
import { CARD, withPermission } from '@/frame/permissions'
import { readPosition } from '@/platform/position'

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

  return { position, missing, find }
}
