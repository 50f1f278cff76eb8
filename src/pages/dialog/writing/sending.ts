import type { ChatHeader } from '../window/header'
import type { ChatHistory } from '@/components/chat/history'
import type { GroupRobotRow, MessageRow, MessageWithFile } from '@/data/types'
import type { PostedMessage } from '@/features/chats/posting'
import type { MessageTitle } from '@/wire/packet'
import { shallowRef } from 'vue'
import { uniqueName } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { ownMessage } from '@/data/messages/messageRow'
import { insertMessage } from '@/data/messages/messages'
import { untilGone } from '@/data/messages/untilGone'
import { postMessage, timeOfLastTaken } from '@/features/chats/posting'
import { toast } from '@/frame/overlays'
import { setItem } from '@/store/cache'
import { useUser } from '@/store/user'

/** What the user writes is kept and shown first, and then brought to the server. */
export function useSending({ peer, action, isGroup, reply, muted, publicName, userName, userType }: ChatHeader, history: ChatHistory) {
  const me = useUser().user!
  /** The message that the next one answers to */
  const quoted = shallowRef<MessageRow>()
  untilGone(quoted, row => row)
  /** The group's robot that the text speaks to */
  const robot = shallowRef<GroupRobotRow>()

  let lastTime = 0
  /** The next message stands below all others, also while the phone's clock is slow or the server has just dated the last one. */
  function timeOfNext(): number {
    lastTime = Math.max(serverNow(), ...[history.newestTime(), timeOfLastTaken(), lastTime].map(time => time + 1))
    return lastTime
  }

  function titleOfNext(): string {
    const title: MessageTitle = {
      name: isGroup ? me.name : userName && publicName.value ? publicName.value : undefined,
      userType: userName ? userType : undefined,
      qt: quoted.value?.messageId,
      robotAt: robot.value && [robot.value.id],
    }
    return JSON.stringify(title)
  }

  const post = (row: PostedMessage) => postMessage(row).catch(error => console.error('sending', error))

  /** Resolves once the message is kept. It is shown then, and its way to the server nobody waits for. */
  async function send(format: number, content: string, uuid = uniqueName()) {
    const row = ownMessage({
      action,
      sender: isGroup ? peer : me.id,
      receiver: isGroup ? me.id : peer,
      extra: me.id,
      content,
      format,
      title: titleOfNext(),
      uuid,
      timestamp: timeOfNext(),
      loading: 1,
    }, quoted.value)
    const kept = insertMessage(row)
    const [answered, spokenTo] = [quoted.value, robot.value]
    quoted.value = undefined
    robot.value = undefined
    const id = await kept.catch((error) => {
      quoted.value ??= answered
      robot.value ??= spokenTo
      throw error
    })
    // It leaves first: drawing it takes longer than sending it.
    post({ ...row, id })
    history.showWritten(row)
    setItem('isBlackTipShow', false)
    // Whatever ends the window now, such as a sign-in elsewhere: the text doesn't come back into the field.
    history.showKept(id).catch(error => console.debug('sent', error))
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
