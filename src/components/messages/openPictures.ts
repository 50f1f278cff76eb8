import type { InjectionKey } from 'vue'
import type { ViewedPicture } from '../pictures/pictureViewer'
import type { MessageRow } from '@/data/types'
import { inject, provide } from 'vue'
import { isOwnMessage } from '@/data/people/authors'
import { parsePictureMessage, serverUrlOfChatFile } from '@/features/chats/media'
import { preferLocalFileUrl } from '@/features/chats/preferLocalFileUrl'
import { findOutboxUrl } from '@/features/files/outbox'
import { onAppEvent } from '@/frame/appEvents'
import { openPictureViewer } from '../pictures/pictureViewer'
import { showPictureMenu } from './pictureMenu'

/** Prepares a message's picture for the viewer. Unsent pictures exist only on this device. */
async function toViewedPicture(row: MessageRow): Promise<ViewedPicture> {
  const { imageName, thumbName, width, height } = parsePictureMessage(row)!
  const own = isOwnMessage(row)
  const local = own && (row.loading || row.fail) ? await findOutboxUrl(imageName) : ''
  return {
    src: local || serverUrlOfChatFile(imageName),
    /** The thumbnail. A getter, so that thumbnails are loaded only when needed: a chat may contain thousands. */
    get msrc() {
      return preferLocalFileUrl(thumbName, own)
    },
    width,
    height,
  }
}

type LoadMessages = () => Promise<MessageRow[]>
const loadMessagesKey: InjectionKey<LoadMessages> = Symbol('pictures')

/**
 * Defines through which pictures the user can swipe after opening one on this page. Without it each picture opens
 * alone.
 */
export const provideSwipeablePictures = (loadMessages: LoadMessages): void => provide(loadMessagesKey, loadMessages)

/**
 * Returns a function that opens a message's picture full screen. From there the user can swipe to the pictures that the
 * page has passed to `provideSwipeablePictures`.
 */
export function usePictureOpener(): (row: MessageRow) => Promise<void> {
  const loadMessages = inject(loadMessagesKey, async () => [])
  return async (row) => {
    const rows = (await loadMessages()).filter(parsePictureMessage)
    const at = rows.findIndex(({ id }) => id === row.id)
    if (at < 0)
      return openPictureViewer([await toViewedPicture(row)], 0, showPictureMenu)
    await openPictureViewer(await Promise.all(rows.map(toViewedPicture)), at, showPictureMenu, removeSlide => onAppEvent('updateMessageList', async ({ changed }) => {
      const changedMessages = rows.filter(({ messageId }) => changed?.includes(messageId))
      const remainingMessages = changedMessages.length ? await loadMessages() : []
      changedMessages.filter(one => !remainingMessages.some(({ id }) => id === one.id)).forEach(one => removeSlide(rows.indexOf(one)))
    }))
  }
}
