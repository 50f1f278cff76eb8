import type { PageParams } from '@/frame/stack/urls'
import { codeInviteUser } from '@/api/group'
import { findGroup } from '@/data/people/groups'
import { copy } from '@/frame/core'
import { parseLaunchLinkJson } from '@/frame/outside/launchLink'
import { get_miniProgram, MINI_PROGRAMS } from '@/frame/outside/miniProgram'
import { confirm } from '@/frame/overlays'
import { navigate } from '@/frame/stack/stack'
import { get_page_url, get_url_obj } from '@/frame/stack/urls'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { ensureQuorvelAccountLinked } from '../linkedAccount'
import { jumpLive } from './jumpLive'

/**
 * The data of a share link or QR code: `t` is the kind of link, and the other short keys hold its values, such as an
 * id.
 */
export type DeepLink = Record<string, unknown>
type Values = Record<string, string>

interface LinkKind {
  /** Keys that a link of this kind must contain; otherwise it counts as unknown */
  requiredKeys: string[]
  open: (link: Values) => unknown
}

const OPEN_DELAY_MS = 600
const waitToOpen = () => new Promise<void>(resolve => setTimeout(resolve, OPEN_DELAY_MS))

async function open(url: string, params: PageParams = {}): Promise<void> {
  await waitToOpen()
  navigate('navigateTo', url, { params })
}

/** Calls `openTarget` if the user has linked a Quorvel account; otherwise opens the page for linking one. */
async function openWithQuorvelAccount(openTarget: () => unknown): Promise<void> {
  await waitToOpen()
  if (await ensureQuorvelAccountLinked())
    openTarget()
}

/**
 * Opens the group chat of an invitation link. Asks before joining the group, because any website can contain such a
 * link.
 */
async function joinGroup({ i, ui, m }: Values): Promise<void> {
  const group = await findGroup(i)
  if (!group || group.remove) {
    if (!await confirm('是否加入该群聊？', { title: '加入群聊', confirmText: '加入' }))
      return
    const canContinue = createStillOnPageCheck()
    await codeInviteUser(i, ui, [useUser().user!.id], m)
    if (!await canContinue())
      return
  }
  await open('/pages/dialog/index', { id: i, action: ACTION.groupMessage })
}

const CHARITY_PAGES: Record<string, string> = { 0: '/pages/index/revitalization_details', 1: '/pages/index/details' }

const LINK_KINDS: Record<string, LinkKind> = {
  0: { requiredKeys: ['i'], open: ({ i, u }) => open('/pages/member/user_info', { uid: i, userKey: u }) },
  1: { requiredKeys: ['i', 'ui'], open: joinGroup },
  2: { requiredKeys: ['i'], open: ({ i }) => open('/pages/livekit/playing', { tag: i }) },
  3: { requiredKeys: ['i'], open: ({ i }) => waitToOpen().then(() => jumpLive(i)) },
  5: { requiredKeys: ['i'], open: ({ i }) => open('/pages/merchant/offline_merchant_details', { id: i }) },
  6: { requiredKeys: ['i', 'ty'], open: ({ i, ty }) => openWithQuorvelAccount(() => CHARITY_PAGES[ty] && get_miniProgram(MINI_PROGRAMS.charity, get_page_url(CHARITY_PAGES[ty], { id: i }))) },
  7: { requiredKeys: ['srid', 'suid'], open: ({ srid, suid }) => openWithQuorvelAccount(() => navigate('navigateTo', '/pages/turntable/index', { params: { recordId: srid, userId: suid } })) },
  8: { requiredKeys: ['sid'], open: ({ sc, sid }) => get_miniProgram(MINI_PROGRAMS.hotel, get_page_url('/pages/index/hotelDetail', { cityName: sc, hotelID: sid, type: 1 })) },
  9: { requiredKeys: ['sid'], open: ({ sid }) => get_miniProgram(MINI_PROGRAMS.idleGoods, get_page_url('/pages/index/indexDetail', { goodsId: sid, type: 1 })) },
}

/**
 * Opens the target of a share link or QR code. Returns false if the kind of link is unknown or a value is missing; true
 * also if opening fails, which the user has been told.
 */
export async function get_applyGroup(link: DeepLink): Promise<boolean> {
  const values = Object.fromEntries(Object.entries(link).map(([key, value]) => [key, String(value ?? '')]))
  const type = values.t && String(Number(values.t))
  if (!type || !Object.hasOwn(LINK_KINDS, type) || !LINK_KINDS[type].requiredKeys.every(key => values[key]))
    return false
  try {
    await LINK_KINDS[type].open(values)
  }
  catch (error) {
    console.debug('link', type, error)
  }
  return true
}

/**
 * Opens what a scanned QR code contains: a page of the app or a website. Shows any other text and offers to copy it.
 */
export async function openScannedCode(text: string): Promise<void> {
  if (await get_applyGroup(parseLaunchLinkJson(text) ?? get_url_obj(text)))
    return
  if (/^https?:\/\/[^/]/i.test(text))
    navigate('navigateTo', '/pages/web/index', { params: { url: text } })
  else if (await confirm(text || '二维码中没有内容', { title: '扫描结果', confirmText: '复制到剪切板' }))
    copy(text)
}
