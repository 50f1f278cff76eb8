import type { Routes } from '../kernel'
import type { IdeaEntry, IdeaType } from '@/wire/userIdea'
import { OF_USER } from '@/wire/userIdea'
import { now } from '../clock'
import { addressOf } from '../files/addresses'
import { findFile } from '../files/store'
import { Refusal } from '../refusal'
import { IDEA_TYPES, ideas, ideasOf } from '../world/ideas'

const LONGEST = 300
const MOST_PICTURES = 4
const DESK = 1
const RECEIVED = '您好，您的反馈我们已经收到，会尽快核实处理。\n感谢您帮助我们做得更好。'

const types: IdeaType[] = IDEA_TYPES.map((typeName, at) => ({ id: at + 1, typeName }))

/** The file's name at the end of its address */
const nameIn = (address: unknown) => decodeURIComponent(String(address).split('/').at(-1)!)

export function userIdea(route: Routes) {
  route.get('/userIdeaType/list', (): IdeaType[] => types)

  route.once.post('/userIdea/initiateIdea', ({ actor, fields }) => {
    const type = types.find(({ id }) => id === fields.number('typeId'))
    const pictures = fields.list('imgList', []).map(nameIn)
    const content = fields.text('content')
    if (!type || !content.trim() || content.length > LONGEST || pictures.length > MOST_PICTURES)
      throw new Refusal('反馈内容有误，请重新填写')
    if (!pictures.every(name => findFile('idea', name)?.uid === actor.id))
      throw new Refusal('图片已失效，请重新上传')
    const told = { uid: actor.id, typeName: type.typeName, contactWay: fields.line('contactWay', ''), createTime: now() }
    ideas.add({ ...told, ideaUser: OF_USER, content, pictures })
    ideas.add({ ...told, ideaUser: DESK, content: RECEIVED, pictures: [] })
  })

  route.get('/userIdea/list', (call): IdeaEntry[] => ideasOf(call.actor.id).map(({ ideaUser, typeName, content, pictures, createTime }) =>
    ({ ideaUser, typeName, content, imgList: pictures.map(name => addressOf(call, 'idea', name)), createTime })))
}
