import type { InjectionKey } from 'vue'
import type { ViewedPicture } from '../pictures/pictureViewer'
import type { MessageRow } from '@/data/types'
import { inject, provide } from 'vue'
import { isOwn } from '@/data/people/authors'
import { addressOfFile, readPicture } from '@/features/chats/media'
import { shownAddress } from '@/features/chats/shownAddress'
import { findLocalAddress } from '@/features/files/outbox'
import { onNews } from '@/frame/news'
import { previewPictures } from '../pictures/pictureViewer'
import { actOnPicture } from './heldPicture'

/** What hasn't left yet is only here. */
async function viewed(row: MessageRow): Promise<ViewedPicture> {
  const { image, thumb, width, height } = readPicture(row)!
  const own = isOwn(row)
  const local = own && (row.loading || row.fail) ? await findLocalAddress(image) : ''
  return {
    src: local || addressOfFile(image),
    /** Asked for when the picture comes near: a chat may hold thousands. */
    get msrc() {
      return shownAddress(thumb, own)
    },
    width,
    height,
  }
}

type ReadAll = () => Promise<MessageRow[]>
const allKey: InjectionKey<ReadAll> = Symbol('pictures')

/** Names the pictures among which those of a page are looked at; without it each stands alone. */
export const providePictures = (readAll: ReadAll): void => provide(allKey, readAll)

/** Shows the picture of a message large. */
export function usePictureOpener(): (row: MessageRow) => Promise<void> {
  const readAll = inject(allKey, async () => [])
  return async (row) => {
    const rows = (await readAll()).filter(readPicture)
    const at = rows.findIndex(({ id }) => id === row.id)
    if (at < 0)
      return previewPictures([await viewed(row)], 0, actOnPicture)
    await previewPictures(await Promise.all(rows.map(viewed)), at, actOnPicture, takeAway => onNews('updateMessageList', async ({ changed }) => {
      const touched = rows.filter(({ messageId }) => changed?.includes(messageId))
      const left = touched.length ? await readAll() : []
      touched.filter(one => !left.some(({ id }) => id === one.id)).forEach(one => takeAway(rows.indexOf(one)))
    }))
  }
}
