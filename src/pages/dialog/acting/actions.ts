/*
 * Carries out what the user chooses for one message or for all ticked ones. `act` looks up the
 * work for a single message by its name, while `forwardTicked` and `removeTicked` take their rows
 * from the shared selection and end it. All three are wrapped by `attempt`, so failures are
 * reported here and don't reach the caller. Texts recognised from voices are kept in a reactive
 * map that the window can display.
 */
import type { ChatHeader } from '../window/header'
import type { ActionName } from './entries'
import type { Selection } from '@/components/chat/selection'
import type { MessageKey } from '@/data/messages/messageKey'
import type { MessageRow, MessageWithFile } from '@/data/types'
import { shallowReactive } from 'vue'
import { voiceTransitionText } from '@/api/message'
import { collect } from '@/api/note'
import { readFields } from '@/common/read'
import { siteinfo } from '@/config/siteinfo'
import { chatKey } from '@/data/chats/chatKind'
import { wordsOf } from '@/data/content/messageLines'
import { getMsgs } from '@/data/messages/history'
import { keyOf } from '@/data/messages/messageKey'
import { recallMessage, removeMessages } from '@/features/chats/takeBack'
import { forward } from '@/features/forwarding/forward'
import { canHandOn, handOn, recordOf } from '@/features/forwarding/handOn'
import { CARD, withPermission } from '@/frame/above/permissions'
import { copy } from '@/frame/core'
import { chooseAction, confirm, hint_text, toast, whileLoading } from '@/frame/overlays'
import { tellFailure } from '@/frame/submit'
import { saveVideo } from '@/platform/album'
import { useUser } from '@/store/user'

/** More in one record would take long to read and to send. */
const LONGEST_RECORD = 100
const NOT_FORWARDED = '通知、红包、通话和没有发送出去的文件不能转发。'

export function useActions({ peer, action, isGroup, publicName }: ChatHeader, { isCheckMore, ticked, end }: Selection, cite: (row: MessageRow) => void) {
  const chat = chatKey(peer, action)
  /** What was said in voices, as long as the window stands */
  const convertText = shallowReactive(new Map<MessageKey, string>())

  const mayRemove = () => confirm('确认删除？', { confirmText: '删除', danger: true })

  async function save({ content }: MessageRow) {
    const { video = '' } = readFields(content, { video: 'text' }) ?? {}
    await withPermission(CARD.photos, async () => {
      const saved = saveVideo(siteinfo.baseUrl + siteinfo.chatImage + encodeURIComponent(video), video)
      // Both outcomes are handled here, so a failed save shows its own hint and doesn't reach
      // `attempt`.
      await whileLoading('保存中...', saved).then(() => toast('已保存到相册', 'success'), () => hint_text('保存失败，请重试'))
    })
  }

  async function listen(row: MessageRow) {
    const { data } = await whileLoading('翻译中...', voiceTransitionText(row.messageId, row.action))
    // An empty result isn't stored. The map isn't consulted before the request either, so choosing
    // this again asks the server again.
    if (data)
      convertText.set(keyOf(row), data)
    else
      hint_text('未识别到文字')
  }

  // The `Record` type makes the compiler demand an entry for each `ActionName`.
  const actions: Record<ActionName, (row: MessageWithFile) => unknown> = {
    copy: row => copy(wordsOf(row), '已复制到粘贴板'),
    async remove(row) {
      if (await mayRemove())
        await removeMessages([row], chat)
    },
    forward: row => forward(handOn(row)),
    recall: row => recallMessage(row, chat, action),
    async collect(row) {
      await collect({ format: row.format, content: handOn(row).content, extra: JSON.stringify({ subtitle: row.name }) })
      toast('收藏成功', 'success')
    },
    // Only switches to ticking; the message that this was chosen for isn't ticked here.
    check: () => isCheckMore.value = true,
    download: save,
    convertText: listen,
    cite,
  }

  /** As they are now, for some may have been taken back since. A talk is told in the order in which it was held. */
  async function tickedNow(): Promise<MessageWithFile[]> {
    return (await getMsgs({ id: { in: [...ticked.values()].map(({ id }) => id) } })).reverse()
  }

  // The comma expression shows the toast and then yields false, so callers can use this directly
  // as a condition.
  const anyTicked = () => ticked.size > 0 || (toast('请先选择消息哦！'), false)

  async function forwardTicked() {
    if (!anyTicked())
      return
    const way = await chooseAction(['逐条转发', '合并转发'])
    // Compares with undefined because 0, forwarding one by one, is a valid choice too.
    if (way === undefined)
      return
    const merged = way === 1
    const chosen = await tickedNow()
    // With 5 messages chosen of which 3 can be forwarded, the user is asked whether to send those
    // 3. With none left it ends with a toast, and with all 5 there is no question.
    const rows = chosen.filter(canHandOn)
    if (!rows.length)
      return toast(NOT_FORWARDED)
    if (rows.length < chosen.length && !await confirm(NOT_FORWARDED, { confirmText: '转发其余消息' }))
      return
    // Counts what is left after filtering: 120 chosen messages of which 20 can't be forwarded
    // still fit into one record. Forwarding one by one has no limit here.
    if (merged && rows.length > LONGEST_RECORD)
      return toast(`合并转发最多${LONGEST_RECORD}条消息`)
    const titleName = isGroup ? '群聊' : `${useUser().user!.name}与${publicName.value}`
    // A merged forward hands over one record, the other way a list with an entry for each message.
    // The selection ends only if `forward` reports success, so after a cancelled attempt the ticks
    // remain.
    if (await forward(merged ? recordOf(rows, titleName) : rows.map(handOn)))
      end()
  }

  async function removeTicked() {
    if (!anyTicked() || !await mayRemove())
      return
    // Copied before the selection ends, so that the removal doesn't depend on what `end` does to
    // the ticks.
    const rows = [...ticked.values()]
    end()
    await removeMessages(rows, chat)
  }

  // Awaiting the work catches thrown errors as well as rejected promises. The returned promise
  // carries no result, so callers can't tell success from failure by it.
  const attempt = <Given extends unknown[]>(work: (...given: Given) => unknown) => async (...given: Given) => {
    try {
      await work(...given)
    }
    catch (error) {
      tellFailure(error)
    }
  }

  return {
    act: attempt((name: ActionName, row: MessageWithFile) => actions[name](row)),
    forwardTicked: attempt(forwardTicked),
    removeTicked: attempt(removeTicked),
    convertText,
  }
}
