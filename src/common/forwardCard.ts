/** A message that is forwarded as a card; only its kind and what it shows are set. */
export function get_meeting(format: number, value: string) {
  return {
    format,
    extra: value,
    content: value,
    receiver: '',
    sender: '',
    tag: '',
    memberList: '',
    action: '',
    callTime: '',
    type: '',
    description: '',
    title: '',
    createTime: '',
    name: '',
    dueTime: '',
    video: 0,
    audio: 0,
    unread: 0,
    id: 0,
  }
}

export type ForwardCard = ReturnType<typeof get_meeting>
