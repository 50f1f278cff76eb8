/*
 * Stores user feedback and returns it as a conversation. Each accepted submission adds two
 * entries, the user's text and an automatic reply, and the list route turns stored picture names
 * back into URLs for the current request.
 */
import type { Routes } from '../kernel'
import type { IdeaEntry, IdeaType } from '@/wire/userIdea'
import { FROM_USER, IDEA_LIMITS } from '@/wire/userIdea'
import { now } from '../clock'
import { findFile } from '../files/store'
import { publicFileUrl } from '../files/urls'
import { Refusal } from '../refusal'
import { IDEA_TYPES, ideas, ideasOf } from '../world/ideas'

const FROM_SERVICE = 1
const AUTOMATIC_REPLY = '您好，您的反馈我们已经收到，会尽快核实处理。\n感谢您帮助我们做得更好。'

/**
 * Ids are positions counted from 1, so reordering `IDEA_TYPES` changes what a `typeId` selects.
 */
const types: IdeaType[] = IDEA_TYPES.map((typeName, at) => ({ id: at + 1, typeName }))

/** Returns the file name at the end of a URL. */
const fileNameOf = (address: unknown) => decodeURIComponent(String(address).split('/').at(-1)!)

export function feedbackRoutes(route: Routes) {
  route.get('/userIdeaType/list', (): IdeaType[] => types)

  route.once.post('/userIdea/initiateIdea', ({ actor, fields }) => {
    const type = types.find(({ id }) => id === fields.number('typeId'))
    const pictures = fields.list('imgList', []).map(fileNameOf)
    const content = fields.text('content')
    if (!type || !content.trim() || content.length > IDEA_LIMITS.text || pictures.length > IDEA_LIMITS.pictures)
      throw new Refusal('反馈内容有误，请重新填写')
    // A file that doesn't exist yields undefined, which fails the comparison just like another
    // user's file.
    if (!pictures.every(name => findFile('idea', name)?.uid === actor.id))
      throw new Refusal('图片已失效，请重新上传')
    // Both entries share one `createTime`, so sorting by time alone can't tell them apart.
    const common = { uid: actor.id, typeName: type.typeName, contactWay: fields.line('contactWay', ''), createTime: now() }
    ideas.add({ ...common, ideaUser: FROM_USER, content, pictures })
    ideas.add({ ...common, ideaUser: FROM_SERVICE, content: AUTOMATIC_REPLY, pictures: [] })
  })

  route.get('/userIdea/list', (request): IdeaEntry[] => ideasOf(request.actor.id).map(({ ideaUser, typeName, content, pictures, createTime }) =>
    ({ ideaUser, typeName, content, imgList: pictures.map(name => publicFileUrl(request, 'idea', name)), createTime })))
}
