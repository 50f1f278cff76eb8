import { now } from '../clock'
import { createScenePictureName } from '../pictures/defaultPicture'
import { IDEA_TYPES, ideas } from '../world/ideas'

const HOUR = 3_600_000

/** Creates the first user's feedback with an answer from the service desk. */
export function seedFeedback(): void {
  const addMessage = (ideaUser: number, hoursAgo: number, content: string, pictures: string[] = []) =>
    ideas.add({ uid: 1, ideaUser, typeName: IDEA_TYPES[0], content, pictures, contactWay: '', createTime: now() - hoursAgo * HOUR })
  addMessage(0, 75, '希望聊天列表可以看到群里有谁提到了我，群多的时候很难找。', [createScenePictureName('books', 1), createScenePictureName('coffee', 2)])
  addMessage(1, 52, '您好，谢谢您的建议！\n有人提到您时，聊天列表会用红字显示“[有人@你]”。')
  addMessage(0, 51, '看到了，很方便，谢谢！')
}
