import type { ChatHeader } from '../window/header'
import type { ChatHistory } from '@/components/chat/history'
import type { GroupRobotRow, MessageRow, MessageWithFile, NewMessage } from '@/data/types'
import type { PostedMessage } from '@/features/chats/posting'
import type { MessageTitle } from '@/wire/packet'
import { shallowRef } from 'vue'
import { uniqueName } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { ownMessage } from '@/data/messages/messageRow'
import { insertMessage } from '@/data/messages/messages'
import { untilGone } from '@/data/messages/untilGone'
import { postMessage } from '@/features/chats/posting'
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
  /** A clock that is slow doesn't put it above what is already there. */
  function timeOfNext(): number {
    lastTime = Math.max(serverNow(), history.newestTime() + 1, lastTime + 1)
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

  /**
   * Shows the message with the next frame, or with the one after it: a message that is kept by then goes out first,
   * for drawing would hold it up.
   */
  function showSoon(row: NewMessage, kept: Promise<unknown>) {
    let state: 'pending' | 'kept' | 'lost' = 'pending'
    kept.then(() => state = 'kept', () => {
      state = 'lost'
      history.takeBack(row)
    })
    const show = () => state !== 'lost' && history.showWritten(row)
    requestAnimationFrame(() => state === 'pending' ? requestAnimationFrame(show) : show())
  }

  /** Shows the message at once. Resolves when it is kept; its way to the server nobody waits for. */
  async function send(format: number, content: string) {
    const row = ownMessage({
      action,
      sender: isGroup ? peer : me.id,
      receiver: isGroup ? me.id : peer,
      extra: me.id,
      content,
      format,
      title: titleOfNext(),
      uuid: uniqueName(),
      timestamp: timeOfNext(),
      loading: 1,
    }, quoted.value)
    const kept = insertMessage(row)
    const [answered, spokenTo] = [quoted.value, robot.value]
    quoted.value = undefined
    robot.value = undefined
    showSoon(row, kept)
    const id = await kept.catch((error) => {
      quoted.value ??= answered
      robot.value ??= spokenTo
      throw error
    })
    post({ ...row, id })
    setItem('isBlackTipShow', false)
    await history.showKept(id)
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
