import type { ChatPeerAndRights } from '../window/chatPeerAndRights'
import type { ChatHistoryState } from '@/components/chat/useChatHistory'
import type { GroupRobotRow, MessageRow, MessageWithFile } from '@/data/types'
import type { PostedMessage } from '@/features/chats/postMessage'
import type { MessageTitle } from '@/wire/packet'
import { shallowRef } from 'vue'
import { createRandomId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { clearRefWhenMessageRemoved } from '@/data/messages/clearRefWhenMessageRemoved'
import { createOwnMessageRow } from '@/data/messages/messageRow'
import { insertMessage } from '@/data/messages/messages'
import { lastSentTimeAcrossChats, postMessage } from '@/features/chats/postMessage'
import { toast } from '@/frame/overlays'
import { setItem } from '@/store/cache'
import { useUser } from '@/store/user'

/**
 * Sends messages of any format: each is stored on this device, displayed and sent to the server. Also sends failed ones
 * again.
 */
export function useOptimisticSending({ peer, action, isGroup, peerDetails, muted, publicName, userName, userType }: ChatPeerAndRights, history: ChatHistoryState) {
  const me = useUser().user!
  /** The message that the user quotes in the next message */
  const quoted = shallowRef<MessageRow>()
  clearRefWhenMessageRemoved(quoted, row => row)
  /** The group robot to which the next message is addressed */
  const robot = shallowRef<GroupRobotRow>()

  let lastTime = 0
  /**
   * Returns the time for a new message: later than all others in the chat, even if the phone's clock is slow, so that
   * it appears below them.
   */
  function nextTimestamp(): number {
    lastTime = Math.max(serverNow(), ...[history.newestTime(), lastSentTimeAcrossChats(), lastTime].map(time => time + 1))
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

  /** Sends a message. Resolves when it is stored and displayed, without waiting for the server. */
  async function send(format: number, content: string, uuid = createRandomId()) {
    const row = createOwnMessageRow({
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
    // Starts sending before displaying the message, because rendering would delay the request.
    post({ ...row, id })
    history.showNewOwnMessage(row)
    setItem('isBlackTipShow', false)
    // The message is stored now. If displaying it fails, for example because the chat was closed, the sent text must
    // not return to the text field.
    history.showStoredMessage(id).catch(error => console.debug('sent', error))
  }

  function resend(row: MessageWithFile) {
    if (isGroup && (peerDetails.value.remove === 1 || muted.value))
      return toast('您已被移出、删除或者禁言')
    setItem('isBlackTipShow', true)
    history.show([{ ...row, loading: 1 }])
    post(row)
  }

  return { quoted, robot, send, resend }
}
