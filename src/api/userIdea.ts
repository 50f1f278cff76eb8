/*
 * Lists idea types and entries and submits new ideas, looking among the user's own entries for one
 * that an earlier attempt already created.
 */
import type { NewIdea } from '@/wire/userIdea'
import { list } from '@/common/schema'
import { FROM_USER, ideaEntry, ideaType } from '@/wire/userIdea'
import { ajax } from './client'
import { findCreatedRecordIn } from './writes/pendingWrites'

export const userIdeaTypeList = () => ajax({ reads: list(ideaType), url: '/userIdeaType/list', needToken: true })
export const userIdeaList = () => ajax({ reads: list(ideaEntry), url: '/userIdea/list', needToken: true })
/**
 * Drops entries that aren't from the user, since their text could be mistaken for the submitted
 * idea.
 */
const ownIdeas = async () => (await userIdeaList()).data.filter(({ ideaUser }) => ideaUser === FROM_USER).map(({ content, createTime }) => ({ text: content, createTime }))
export const userIdeaInitiateIdea = (idea: NewIdea) => ajax({ url: '/userIdea/initiateIdea', method: 'POST', data: idea, isJson: true, needToken: true, makes: {
  what: 'idea',
  mark: idea.content,
  // A match yields an empty object in place of the reply.
  findExisting: async earlier => findCreatedRecordIn(await ownIdeas(), earlier) && {},
} })
