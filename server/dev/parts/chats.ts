import type { Routes } from '../../kernel'
import { nextVoiceTexts } from '../../messaging/voices'
import { groups } from '../../world/groups'

export function voiceTextAndGroupBanRoutes({ open }: Routes) {
  /** Sets the text that the next conversion of a voice message to text returns. */
  open.post('/dev/voice', ({ fields }) => void nextVoiceTexts.push(fields.text('text')))
  open.get('/dev/groups', () => groups.all().map(({ id, name, banned }) => ({ id, name, banned: !!banned })))
  open.post('/dev/banGroup', ({ fields }) => void groups.change(fields.number('groupId'), { banned: fields.text('banned') === 'true' }))
}
