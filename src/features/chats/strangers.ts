import type { ListedChat } from '@/data/chats/conversations'
import { FindUserById } from '@/api/friend'
import { editReply } from '@/data/chats/conversations'
import { database } from '@/db/session'
import { nameOf } from './conversation'

const asked = new Set<string>()

async function learnName(id: number): Promise<void> {
  const db = database()
  const question = `${db.userId} ${id}`
  if (asked.has(question))
    return
  asked.add(question)
  try {
    const name = (await FindUserById(id)).data?.name ?? ''
    if (name)
      await editReply({ type: 'chat', sender: id }, { name }, db)
  }
  catch (error) {
    console.debug('name', error)
    asked.delete(question)
  }
}

/** Whoever writes without standing in the address book has a name all the same. */
export function nameStrangers(chats: readonly ListedChat[]): void {
  for (const chat of chats) {
    if (chat.type === 'chat' && !nameOf(chat))
      learnName(chat.sender)
  }
}
