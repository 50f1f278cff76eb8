import type { ChatHeader } from '../window/header'
import type { ActionName } from './menuEntries'
import type { MessageSelection } from '@/components/chat/selection'
import type { MessageKey } from '@/data/messages/messageKey'
import type { MessageRow, MessageWithFile } from '@/data/types'
import { shallowReactive } from 'vue'
import { voiceTransitionText } from '@/api/message'
import { collect } from '@/api/note'
import { readFields } from '@/common/schema'
import { siteinfo } from '@/config/siteinfo'
import { createChatKey } from '@/data/chats/chatKind'
import { displayedTextOf } from '@/data/content/messageKinds'
import { getMsgs } from '@/data/messages/history'
import { messageKeyOf } from '@/data/messages/messageKey'
import { recallMessage, removeMessages } from '@/features/chats/removeMessages'
import { forward } from '@/features/forwarding/forward'
import { canForward, createChatRecord, toForwardedMessage } from '@/features/forwarding/forwardedMessages'
import { PERMISSION_CARD_INDEX, withPermission } from '@/frame/above/permissions'
import { copy } from '@/frame/core'
import { confirm, hint_text, showActionSheet, toast, withLoadingMask } from '@/frame/overlays'
import { showFailure } from '@/frame/submit'
import { saveVideo } from '@/platform/album'
import { useUser } from '@/store/user'

/** Limit for merged forwarding: larger records take long to load and to send. */
const MAX_MERGED_MESSAGES = 100
const CANNOT_FORWARD_TEXT = '通知、红包、通话和没有发送出去的文件不能转发。'

export function useActionHandlers({ peer, action, isGroup, publicName }: ChatHeader, { isCheckMore, selected, end }: MessageSelection, cite: (row: MessageRow) => void) {
  const chat = createChatKey(peer, action)
  /** Transcripts of voice messages, cached while the window is open */
  const convertText = shallowReactive(new Map<MessageKey, string>())

  const confirmRemoval = () => confirm('确认删除？', { confirmText: '删除', danger: true })

  async function saveToAlbum({ content }: MessageRow) {
    const { video = '' } = readFields(content, { video: 'text' }) ?? {}
    await withPermission(PERMISSION_CARD_INDEX.photos, async () => {
      const saved = saveVideo(siteinfo.baseUrl + siteinfo.chatImage + encodeURIComponent(video), video)
      await withLoadingMask('保存中...', saved).then(() => toast('已保存到相册', 'success'), () => hint_text('保存失败，请重试'))
    })
  }

  async function transcribe(row: MessageRow) {
    const { data } = await withLoadingMask('翻译中...', voiceTransitionText(row.messageId, row.action))
    if (data)
      convertText.set(messageKeyOf(row), data)
    else
      hint_text('未识别到文字')
  }

  const actions: Record<ActionName, (row: MessageWithFile) => unknown> = {
    copy: row => copy(displayedTextOf(row), '已复制到粘贴板'),
    async remove(row) {
      if (await confirmRemoval())
        await removeMessages([row], chat)
    },
    forward: row => forward(toForwardedMessage(row)),
    recall: row => recallMessage(row, chat, action),
    async collect(row) {
      await collect({ format: row.format, content: toForwardedMessage(row).content, extra: JSON.stringify({ subtitle: row.name }) })
      toast('收藏成功', 'success')
    },
    check: () => isCheckMore.value = true,
    download: saveToAlbum,
    convertText: transcribe,
    cite,
  }

  /** Reads the selected messages again, because some may have been recalled. Oldest first. */
  async function readSelected(): Promise<MessageWithFile[]> {
    return (await getMsgs({ id: { in: [...selected.values()].map(({ id }) => id) } })).reverse()
  }

  const ensureAnySelected = () => selected.size > 0 || (toast('请先选择消息哦！'), false)

  async function forwardTicked() {
    if (!ensureAnySelected())
      return
    const choice = await showActionSheet(['逐条转发', '合并转发'])
    if (choice === undefined)
      return
    const merged = choice === 1
    const chosen = await readSelected()
    const rows = chosen.filter(canForward)
    if (!rows.length)
      return toast(CANNOT_FORWARD_TEXT)
    if (rows.length < chosen.length && !await confirm(CANNOT_FORWARD_TEXT, { confirmText: '转发其余消息' }))
      return
    if (merged && rows.length > MAX_MERGED_MESSAGES)
      return toast(`合并转发最多${MAX_MERGED_MESSAGES}条消息`)
    const titleName = isGroup ? '群聊' : `${useUser().user!.name}与${publicName.value}`
    if (await forward(merged ? createChatRecord(rows, titleName) : rows.map(toForwardedMessage)))
      end()
  }

  async function removeTicked() {
    if (!ensureAnySelected() || !await confirmRemoval())
      return
    const rows = [...selected.values()]
    end()
    await removeMessages(rows, chat)
  }

  const withErrorToast = <Given extends unknown[]>(work: (...given: Given) => unknown) => async (...given: Given) => {
    try {
      await work(...given)
    }
    catch (error) {
      showFailure(error)
    }
  }

  return {
    act: withErrorToast((name: ActionName, row: MessageWithFile) => actions[name](row)),
    forwardTicked: withErrorToast(forwardTicked),
    removeTicked: withErrorToast(removeTicked),
    convertText,
  }
}
