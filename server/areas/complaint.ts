/*
 * Lists the reasons for complaints and stores complaints about users. The goal in a request
 * selects the list of reasons, and a detailed complaint is accepted only with a reason from that
 * list. Feedback skips the choice and uses goal 0, but ends up in the same store. Pictures arrive
 * as addresses of files that were uploaded beforehand.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { ComplaintGoal, ComplaintType } from '@/wire/complaint'
import { COMPLAINT_LIMITS } from '@/wire/complaint'
import { now } from '../clock'
import { findFile } from '../files/store'
import { Refusal } from '../refusal'
import { complaintReasonsFor, complaints } from '../world/complaints'
import { users } from '../world/people'

/**
 * A goal that is missing or unknown, such as 7, becomes 0. Comparing with each number also narrows
 * the type to the permitted goals.
 */
function goalOf({ fields }: SignedInRequest): ComplaintGoal {
  const goal = fields.number('goal', 0)
  return goal === 1 || goal === 2 || goal === 3 ? goal : 0
}

/** Returns the pictures of a complaint; throws unless the user has uploaded them for a complaint. */
function evidenceOf({ actor, fields }: SignedInRequest): string[] {
  // The type argument doesn't convert anything at run time, so `String` makes sure that `split`
  // exists on each element.
  const pictures = fields.list<string>('img', []).map(String)
  const isOwn = (address: string) => {
    // The part before the first slash is skipped: `/complaint/a.png` gives the bucket `complaint`
    // and the name `a.png`. Parts that are missing become empty text, so a malformed address is
    // refused instead of causing an error.
    const [, bucket = '', name = ''] = address.split('/')
    return bucket === 'complaint' && findFile(bucket, name)?.uid === actor.id
  }
  if (pictures.length > COMPLAINT_LIMITS.pictures || !pictures.every(isOwn))
    throw new Refusal('图片无效，请重新上传')
  return pictures
}

export function complaintRoutes(route: Routes) {
  route.get('/complaint/typeList', (request): ComplaintType[] => complaintReasonsFor(goalOf(request)))
  /**
   * Stores a complaint about a user that was written without choosing a reason. It gets the last reason of the list.
   */
  route.once.post('/feedback', ({ actor, fields }) => {
    const fid = fields.number('fid')
    if (!users.get(fid))
      throw new Refusal('用户不存在')
    // The `!` relies on goal 0 having at least one reason.
    complaints.add({ uid: actor.id, fid, goal: 0, typeId: complaintReasonsFor(0).at(-1)!.id, content: fields.requiredLine('content', '请输入内容'), img: [], createTime: now() })
  })
  route.once.post('/complaint/add', (request) => {
    const { actor, fields } = request
    const [goal, typeId, content] = [goalOf(request), fields.number('typeId'), fields.text('content')]
    if (!complaintReasonsFor(goal).some(({ id }) => id === typeId))
      throw new Refusal('请选择原因')
    // One condition covers both cases, and the message then depends on whether there is any text.
    if (!content || content.length > COMPLAINT_LIMITS.text)
      throw new Refusal(content ? `内容不能超过${COMPLAINT_LIMITS.text}个字` : '请输入内容')
    // `evidenceOf` runs while the record is being built, so invalid pictures throw before `add` is
    // called and nothing is stored.
    complaints.add({ uid: actor.id, fid: fields.number('fid'), goal, typeId, content, img: evidenceOf(request), createTime: now() })
  })
}
