/*
 * Checks that the app asks before it posts an edited text when the server may already hold the
 * text sent before it. `writer` sets up a user with a running app and describes each form by the
 * path it posts to, a function that submits a text, and one that reads back the saved texts,
 * newest first. The test makes requests on these paths fail, answers the dialog that the next
 * submission opens, and compares what the server has saved in the end.
 */
import type { TestServer } from '../../server/testing'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { Device, startLocalServerForApps } from '@/messaging/testing'
import { POST_VISIBILITY } from '@/wire/dynamics'
import { VISIBLE_TO_FRIENDS } from '@/wire/moment'

let server: TestServer
beforeAll(async () => server = await startLocalServerForApps())
afterAll(() => server.close())

const STORE = 2

async function writer(number: number) {
  const { data: { user, token } } = await server.phone().post('/dev/user', { telephone: String(number), name: '安娜', friends: [] })
  const phone = server.phone(token)
  const app = await new Device(user, token).start()
  const { publishMoment } = await import('./moments/publishMoment')
  const { syncMoment } = await import('./moments/syncMoment')
  const { sendMomentComment } = await import('./moments/momentActions')
  const { publishUploadedPost } = await import('./dynamics/posts')
  const dynamics = await import('./dynamics/postComments')
  const { submitMerchantReview } = await import('./merchants/merchantSubmissions')
  const { dialogs } = await import('@/frame/overlays')
  const read = async (path: string) => (await phone.get(path)).data
  const texts = (list: { text?: string, content?: string }[]) => list.map(({ text, content }) => text ?? content)

  const moment = (text: string) => publishMoment({ text, media: { pictures: [] }, visibleType: VISIBLE_TO_FRIENDS, chosen: [] })
  const post = (text: string) => publishUploadedPost({ text, content: [], type: 'arr', visibleType: POST_VISIBILITY.everybody, userList: [], lng: '', lat: '', address: '', addressName: '', cityName: '' })
  await moment('山顶')
  await post('海边')
  // The user is new, so the first entry of each list is the one just published; the comment forms
  // need these ids to have something to comment on.
  const [{ id: mine }] = await read('/moment/list/me/0')
  const [{ id: posted }] = (await read('/momentNew/meList?currentPage=1')).content
  await syncMoment(mine)
  // Stops the app from receiving packets: they would trigger requests that use up the simulated faults.
  await app.stopMessaging()

  const forms: Record<string, [path: string, write: (text: string) => Promise<unknown>, list: () => Promise<unknown[]>]> = {
    'a moment': ['/moment', moment, async () => texts(await read('/moment/list/me/0'))],
    'a comment on a moment': ['/comment', text => sendMomentComment(mine, text), async () => texts((await read(`/moment/${mine}`)).commentList).toReversed()],
    'a post': ['/momentNew/publishDynamic', post, async () => texts((await read('/momentNew/meList?currentPage=1')).content)],
    'a comment on a post': ['/momentCommentNew/publishComment', content => dynamics.publishCommentAndUpdateCount({ momentId: posted, parentId: '', content, type: 0, recoverUid: '', commentId: '' }), async () => texts((await read(`/momentCommentNew/commentList?momentId=${posted}&currentPage=1`)).content)],
    'a review of a merchant': ['/storeEvaluate/addEvaluate', content => submitMerchantReview({ storeId: STORE, title: '', content, score: '5.0', contentFile: [], anonymity: 0 }), async () => texts((await read(`/storeEvaluate/list?storeId=${STORE}&currentPage=0`)).content)],
  }
  return { phone, forms, dialogs }
}

it.each([
  ['a server that recognises repeated requests', 13700007101, false],
  ['a server that treats each request as a new one', 13700007102, true],
])('asks before posting an edited text whose first version may have been saved, with %s', async (_, number, isPlain) => {
  const { phone, forms, dialogs } = await writer(number)
  await phone.post('/dev/plain', { on: isPlain })
  const seen: unknown[] = []
  for (const [what, [path, write, list]] of Object.entries(forms)) {
    // Entries from before don't count: the user's first moment and post are already listed, and
    // both runs share one server and review the same merchant.
    const before = (await list()).length
    const lose = async (text: string, mode = 'lose') => {
      await phone.post('/dev/fault', { path, mode })
      await expect(write(text)).rejects.toThrow()
    }
    const answer = async (text: string, wanted: boolean) => {
      // Not awaited yet, because the submission only settles after the dialog is closed.
      const written = write(text)
      await vi.waitFor(() => expect(dialogs).toHaveLength(1))
      dialogs[0].close(wanted)
      await written
    }
    // With 'lose' the server saves the text although the submission rejects, so '早' appears in the
    // result. Declining the dialog then keeps '早上好' out, without an error.
    await lose('早')
    await answer('早上好', false)
    await lose('午')
    await answer('中午好', true)
    // The request never arrived, so there's nothing to ask the user.
    await lose('晚', 'drop')
    // Nobody answers a dialog here, so an unexpected one would leave the submission hanging. The
    // second, identical text follows a success, so it must be saved as an entry of its own and not
    // be taken for a retry.
    await write('晚上好')
    await write('晚上好')
    const now = await list()
    seen.push([what, now.slice(0, now.length - before)])
  }
  // Both kinds of server must end up with the same five texts; '早上好' was declined and '晚' never
  // arrived.
  expect(seen).toEqual(Object.keys(forms).map(what => [what, ['晚上好', '晚上好', '中午好', '午', '早']]))
}, 90_000)
