import type { NewIdea } from '@/wire/userIdea'
import { list } from '@/common/read'
import { ideaEntry, ideaType } from '@/wire/userIdea'
import { ajax } from './client'

export const userIdeaTypeList = () => ajax({ reads: list(ideaType), url: '/userIdeaType/list', needToken: true })
export const userIdeaInitiateIdea = (idea: NewIdea) => ajax({ url: '/userIdea/initiateIdea', method: 'POST', data: idea, isJson: true, needToken: true, makes: 'idea' })
export const userIdeaList = () => ajax({ reads: list(ideaEntry), url: '/userIdea/list', needToken: true })
