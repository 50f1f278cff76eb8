import type { Call, Routes } from '../kernel'
import type { ComplaintGoal, ComplaintType } from '@/wire/complaint'
import { now } from '../clock'
import { findFile } from '../files/store'
import { Refusal } from '../refusal'
import { complaints, reasonsFor } from '../world/complaints'
import { users } from '../world/people'

const LONGEST = 200
const MOST_PICTURES = 9

function goalOf({ fields }: Call): ComplaintGoal {
  const goal = fields.number('goal', 0)
  return goal === 1 || goal === 2 || goal === 3 ? goal : 0
}

/** Evidence is what the one who complains has sent for it. */
function evidence({ actor, fields }: Call): string[] {
  const pictures = fields.list<string>('img', []).map(String)
  const isOwn = (address: string) => {
    const [, bucket = '', name = ''] = address.split('/')
    return bucket === 'complaint' && findFile(bucket, name)?.uid === actor.id
  }
  if (pictures.length > MOST_PICTURES || !pictures.every(isOwn))
    throw new Refusal('图片无效，请重新上传')
  return pictures
}

export function complaint(route: Routes) {
  route.get('/complaint/typeList', (call): ComplaintType[] => reasonsFor(goalOf(call)))
  /** Without a reason to choose from */
  route.once.post('/feedback', ({ actor, fields }) => {
    const fid = fields.number('fid')
    if (!users.get(fid))
      throw new Refusal('用户不存在')
    complaints.add({ uid: actor.id, fid, goal: 0, typeId: reasonsFor(0).at(-1)!.id, content: fields.filled('content', '请输入内容'), img: [], createTime: now() })
  })
  route.once.post('/complaint/add', (call) => {
    const { actor, fields } = call
    const [goal, typeId, content] = [goalOf(call), fields.number('typeId'), fields.text('content')]
    if (!reasonsFor(goal).some(({ id }) => id === typeId))
      throw new Refusal('请选择原因')
    if (!content || content.length > LONGEST)
      throw new Refusal(content ? `内容不能超过${LONGEST}个字` : '请输入内容')
    complaints.add({ uid: actor.id, fid: fields.number('fid'), goal, typeId, content, img: evidence(call), createTime: now() })
  })
}
