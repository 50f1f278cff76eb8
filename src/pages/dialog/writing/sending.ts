import type { ChatHeader } from '../window/header'
import type { ChatHistoryState } from '@/components/chat/useChatHistory'
import type { GroupRobotRow, MessageRow, MessageWithFile } from '@/data/types'
import type { PostedMessage } from '@/features/chats/postMessage'
import type { MessageTitle } from '@/wire/packet'
import { shallowRef } from 'vue'
import { uniqueName } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { clearWhenRecalled } from '@/data/messages/clearWhenRecalled'
import { createOwnMessage } from '@/data/messages/messageRow'
import { insertMessage } from '@/data/messages/messages'
import { postMessage, timeOfLastSentMessage } from '@/features/chats/postMessage'
import { toast } from '@/frame/overlays'
import { setItem } from '@/store/cache'
import { useUser } from '@/store/user'

/** Sends messages: each is stored and displayed first, and then sent to the server. */
export function useMessageSending({ peer, action, isGroup, reply, muted, publicName, userName, userType }: ChatHeader, history: ChatHistoryState) {
  const me = useUser().user!
  /** The message that the next one quotes */
  const quoted = shallowRef<MessageRow>()
  clearWhenRecalled(quoted, row => row)
  /** The group robot that the next text addresses */
  const robot = shallowRef<GroupRobotRow>()

  let lastTime = 0
  /** Keeps new messages below all others, even if the phone's clock is slow. */
  function nextTimestamp(): number {
    lastTime = Math.max(serverNow(), ...[history.newestTime(), timeOfLastSentMessage(), lastTime].map(time => time + 1))
    return lastTime
  }

  function createTitle(): string {
    const title: MessageTitle = {
      name: isGroup ? me.name : userName && publicName.value ? publicName.value : undefined,
      userType: userName ? userType : undefined,
      qt: quoted.value?.messageId,
      robotAt: robot.value && [robot.value.id],
    }
    return JSON.stringify(title)
  }

  const post = (row: PostedMessage) => postMessage(row).catch(error => console.error('sending', error))

  /** Resolves when the message is stored and displayed, without waiting for the server. */
  async function send(format: number, content: string, uuid = uniqueName()) {
    const row = createOwnMessage({
      action,
      sender: isGroup ? peer : me.id,
      receiver: isGroup ? me.id : peer,
      extra: me.id,
      content,
      format,
      title: createTitle(),
      uuid,
      timestamp: nextTimestamp(),
      loading: 1,
    }, quoted.value)
    const stored = insertMessage(row)
    const [previousQuote, previousRobot] = [quoted.value, robot.value]
    quoted.value = undefined
    robot.value = undefined
    const id = await stored.catch((error) => {
      quoted.value ??= previousQuote
      robot.value ??= previousRobot
      throw error
    })
    // Sent before it is displayed, because rendering takes longer than sending.
    post({ ...row, id })
    history.showNewOwnMessage(row)
    setItem('isBlackTipShow', false)
    // The window may be closed now. An error here must not put the sent text back into the field.
    history.showStoredMessage(id).catch(error => console.debug('sent', error))
  }

  function resend(row: MessageWithFile) {
    if (isGroup && (reply.value.remove === 1 || muted.value))
      return toast('您已被移出、删除或者禁言')
    setItem('isBlackTipShow', true)
    history.show([{ ...row, loading: 1 }])
    post(row)
  }

  return { quoted, robot, send, resend }
}
