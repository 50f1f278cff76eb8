/*
 * Carries out what a user picks for one message or for the selected ones in a chat window. A
 * single action is looked up by its menu entry name, while bulk forwarding and removal work on the
 * shared selection and end it. Bulk forwarding reads its rows from the database again, whereas
 * bulk removal uses the rows as selected. What the caller gets runs through one error wrapper, so
 * failures are reported here, and transcripts are shared through a reactive map.
 */
import type { ChatPeerAndRights } from '../window/chatPeerAndRights'
import type { ActionName } from './menuEntries'
import type { MessageSelection } from '@/components/chat/selection'
import type { MessageKey } from '@/data/messages/messageKey'
import type { MessageRow, MessageWithFile } from '@/data/types'
import { shallowReactive } from 'vue'
import { voiceTransitionText } from '@/api/message'
import { collect } from '@/api/note'
import { pickFieldsFromJson } from '@/common/schema'
import { siteinfo } from '@/config/siteinfo'
import { createChatReference } from '@/data/chats/chatReference'
import { stripMessageHtml } from '@/data/content/messageKinds'
import { findMessagesWhere } from '@/data/messages/history'
import { stableMessageKeyOf } from '@/data/messages/messageKey'
import { deleteMessagesLocally, recallMessage } from '@/features/chats/deleteAndRecall'
import { forward } from '@/features/forwarding/forward'
import { canForward, convertForForwarding, createChatRecord } from '@/features/forwarding/forwardedMessages'
import { PERMISSION_CARD_INDEX, withPermission } from '@/frame/above/permissions'
import { copy } from '@/frame/core'
import { confirm, hint_text, showActionSheet, toast, withLoadingMask } from '@/frame/overlays'
import { ensureErrorShown } from '@/frame/submit'
import { saveVideo } from '@/platform/album'
import { useUser } from '@/store/user'

/** At most this many messages can be forwarded as one chat record: larger records take long to load and to send. */
const MAX_MERGED_MESSAGES = 100
const CANNOT_FORWARD_TEXT = '通知、红包、通话和没有发送出去的文件不能转发。'

export function useMessageActionHandlers({ peer, action, isGroup, publicName }: ChatPeerAndRights, { isCheckMore, selected, end }: MessageSelection, cite: (row: MessageRow) => void) {
  const chat = createChatReference(peer, action)
  /** Transcripts of voice messages that the user has requested, until the chat is closed */
  const convertText = shallowReactive(new Map<MessageKey, string>())

  const confirmRemoval = () => confirm('确认删除？', { confirmText: '删除', danger: true })

  async function saveToAlbum({ content }: MessageRow) {
    const { video = '' } = pickFieldsFromJson(content, { video: 'text' }) ?? {}
    // The download starts inside the callback, so nothing is fetched before the permission step
    // calls it.
    await withPermission(PERMISSION_CARD_INDEX.photos, async () => {
      const saved = saveVideo(siteinfo.baseUrl + siteinfo.chatImage + encodeURIComponent(video), video)
      // Both outcomes are handled here, so a failed save ends in this hint and doesn't reach the
      // wrapper's error display.
      await withLoadingMask('保存中...', saved).then(() => toast('已保存到相册', 'success'), () => hint_text('保存失败，请重试'))
    })
  }

  async function transcribe(row: MessageRow) {
    const { data } = await withLoadingMask('翻译中...', voiceTransitionText(row.messageId, row.action))
    // An empty transcript isn't stored, so the map holds only messages with text to show.
    if (data)
      convertText.set(stableMessageKeyOf(row), data)
    else
      hint_text('未识别到文字')
  }

  // Typing this as a record over ActionName makes the compiler demand a handler for each menu
  // entry.
  const actions: Record<ActionName, (row: MessageWithFile) => unknown> = {
    copy: row => copy(stripMessageHtml(row), '已复制到粘贴板'),
    async remove(row) {
      if (await confirmRemoval())
        await deleteMessagesLocally([row], chat)
    },
    forward: row => forward(convertForForwarding(row)),
    recall: row => recallMessage(row, chat, action),
    async collect(row) {
      await collect({ format: row.format, content: convertForForwarding(row).content, extra: JSON.stringify({ subtitle: row.name }) })
      toast('收藏成功', 'success')
    },
    check: () => isCheckMore.value = true,
    download: saveToAlbum,
    convertText: transcribe,
    cite,
  }

  /**
   * Reads the selected messages again from the database, because some may have been recalled since. Returns the oldest
   * first.
   */
  async function readSelected(): Promise<MessageWithFile[]> {
    // Rows that are no longer in the database drop out, so the result can be shorter than the
    // selection.
    return (await findMessagesWhere({ id: { in: [...selected.values()].map(({ id }) => id) } })).reverse()
  }

  // The comma expression shows the toast and then yields false, so callers can test and notify in
  // one step.
  const ensureAnySelected = () => selected.size > 0 || (toast('请先选择消息哦！'), false)

  async function forwardSelected() {
    if (!ensureAnySelected())
      return
    const choice = await showActionSheet(['逐条转发', '合并转发'])
    if (choice === undefined)
      return
    // The choice is the index of the tapped label: 0 forwards one by one, 1 merges. Undefined has
    // already returned above.
    const merged = choice === 1
    const chosen = await readSelected()
    const rows = chosen.filter(canForward)
    if (!rows.length)
      return toast(CANNOT_FORWARD_TEXT)
    // With 5 messages chosen and 3 forwardable, the user is asked whether to send those 3;
    // declining leaves the selection as it was.
    if (rows.length < chosen.length && !await confirm(CANNOT_FORWARD_TEXT, { confirmText: '转发其余消息' }))
      return
    // The limit counts what is left after filtering: 120 chosen with 30 not forwardable gives 90,
    // which passes.
    if (merged && rows.length > MAX_MERGED_MESSAGES)
      return toast(`合并转发最多${MAX_MERGED_MESSAGES}条消息`)
    const titleName = isGroup ? '群聊' : `${useUser().user!.name}与${publicName.value}`
    // Selecting ends only if forwarding reports success; otherwise the user can try again with the
    // same messages.
    if (await forward(merged ? createChatRecord(rows, titleName) : rows.map(convertForForwarding)))
      end()
  }

  async function removeSelected() {
    if (!ensureAnySelected() || !await confirmRemoval())
      return
    // The rows are copied before selecting ends, so the deletion doesn't depend on what the
    // selection holds afterwards.
    const rows = [...selected.values()]
    end()
    await deleteMessagesLocally(rows, chat)
  }

  // Awaiting inside the try block catches thrown errors as well as rejected promises. The generic
  // parameter keeps each handler's argument types.
  const withErrorToast = <Given extends unknown[]>(work: (...given: Given) => unknown) => async (...given: Given) => {
    try {
      await work(...given)
    }
    catch (error) {
      ensureErrorShown(error)
    }
  }

  return {
    act: withErrorToast((name: ActionName, row: MessageWithFile) => actions[name](row)),
    forwardSelected: withErrorToast(forwardSelected),
    removeSelected: withErrorToast(removeSelected),
    convertText,
  }
}
