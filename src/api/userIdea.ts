import type { IdeaEntry, IdeaType, NewIdea } from '@/wire/userIdea'
import { ajax } from './client'

export const userIdeaTypeList = () => ajax<IdeaType[]>({ url: '/userIdeaType/list', needToken: true })
export const userIdeaInitiateIdea = (idea: NewIdea) => ajax({ url: '/userIdea/initiateIdea', method: 'POST', data: idea, isJson: true, needToken: true })
export const userIdeaList = () => ajax<IdeaEntry[]>({ url: '/userIdea/list', needToken: true, isList: true })
