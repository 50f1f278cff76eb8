import type { ChatHeader } from '../window/header'
import type { MessageTitle } from '@/api/packet'
import type { ChatHistory } from '@/components/chat/history'
import type { GroupRobotRow, MessageRow, MessageWithFile } from '@/data/types'
import type { PostedMessage } from '@/features/chats/posting'
import { shallowRef } from 'vue'
import { uniqueName } from '@/common/ids'
import { getMsgs } from '@/data/history'
import { assembleMessage } from '@/data/messageRow'
import { insertMessage } from '@/data/messages'
import { FAILED_BY } from '@/features/chats/failures'
import { postMessage } from '@/features/chats/posting'
import { toast } from '@/frame/overlays'
import { setItem } from '@/store/cache'
import { useUser } from '@/store/user'

/** What the user writes is kept and shown first, and then brought to the server. */
export function useSending({ peer, action, isGroup, reply, muted, publicName, userName, userType }: ChatHeader, history: ChatHistory) {
  const me = useUser().user!
  /** The message that the next one answers to */
  const quoted = shallowRef<MessageRow>()
  /** The group's robot that the text speaks to */
  const robot = shallowRef<GroupRobotRow>()

  /** The friendship has ended, or the user is no longer in the group. */
  const isRemoved = () => reply.value.remove === 1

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

  /** Resolves once the message is kept and shown; its way to the server nobody waits for. */
  async function send(format: number, content: string) {
    // Without a friendship there is nobody to deliver to; of a group the server knows best.
    const removed = !isGroup && isRemoved()
    const row = await assembleMessage({
      action,
      sender: isGroup ? peer : me.id,
      receiver: isGroup ? me.id : peer,
      extra: me.id,
      content,
      format,
      title: titleOfNext(),
      uuid: uniqueName(),
      // A clock that is slow doesn't put it above what is already there.
      timestamp: Math.max(Date.now(), history.newestTime() + 1),
      loading: removed ? 0 : 1,
      fail: removed ? FAILED_BY.noFriend : FAILED_BY.nothing,
    }, 1)
    const id = await insertMessage(row)
    quoted.value = undefined
    robot.value = undefined
    // The server needn't wait for the screen.
    if (!removed)
      post({ ...row, id })
    setItem('isBlackTipShow', false)
    if (history.live.value)
      history.show(await getMsgs({ id }))
    else
      await history.toNewest()
  }

  function resend(row: MessageWithFile) {
    if (isRemoved() || muted.value)
      return toast('您已被移出、删除或者禁言')
    setItem('isBlackTipShow', true)
    history.show([{ ...row, loading: 1 }])
    post(row)
  }

  return { quoted, robot, send, resend }
}
