import type { PageParams } from '@/frame/stack/address'
import { codeInviteUser } from '@/api/group'
import { findGroup } from '@/data/people/groups'
import { copy } from '@/frame/core'
import { fromHere } from '@/frame/fromHere'
import { readLaunchLink } from '@/frame/outside/launchLink'
import { get_miniProgram, MINI_PROGRAMS } from '@/frame/outside/miniProgram'
import { confirm } from '@/frame/overlays'
import { get_page_url, get_url_obj } from '@/frame/stack/address'
import { navigate } from '@/frame/stack/stack'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { isBound } from '../bound'
import { jumpLive } from './jumpLive'

/** What a share address, a QR code or a link of the app's own scheme carries: `t` names the kind, short keys the rest. */
export type DeepLink = Record<string, unknown>
type Values = Record<string, string>

interface Kind {
  /** The values that a link of this kind must carry */
  needs: string[]
  open: (link: Values) => unknown
}

const OPEN_AFTER_MS = 600
const wait = () => new Promise<void>(resolve => setTimeout(resolve, OPEN_AFTER_MS))

async function open(url: string, params: PageParams = {}): Promise<void> {
  await wait()
  navigate('navigateTo', url, { params })
}

/** Charity and the wheel belong to a Quorvel account. */
async function openBound(openIt: () => unknown): Promise<void> {
  await wait()
  if (await isBound())
    openIt()
}

/** Any page of the web can carry such a link: nobody gets into a group without having said so. */
async function joinGroup({ i, ui, m }: Values): Promise<void> {
  const group = await findGroup(i)
  if (!group || group.remove) {
    if (!await confirm('是否加入该群聊？', { title: '加入群聊', confirmText: '加入' }))
      return
    const isHere = fromHere()
    await codeInviteUser(i, ui, [useUser().user!.id], m)
    if (!await isHere())
      return
  }
  await open('/pages/dialog/index', { id: i, action: ACTION.groupMessage })
}

const CHARITY_PAGES: Record<string, string> = { 0: '/pages/index/revitalization_details', 1: '/pages/index/details' }

const KINDS: Record<string, Kind> = {
  0: { needs: ['i'], open: ({ i, u }) => open('/pages/member/user_info', { uid: i, userKey: u }) },
  1: { needs: ['i', 'ui'], open: joinGroup },
  2: { needs: ['i'], open: ({ i }) => open('/pages/livekit/playing', { tag: i }) },
  3: { needs: ['i'], open: ({ i }) => wait().then(() => jumpLive(i)) },
  5: { needs: ['i'], open: ({ i }) => open('/pages/merchant/offline_merchant_details', { id: i }) },
  6: { needs: ['i', 'ty'], open: ({ i, ty }) => openBound(() => CHARITY_PAGES[ty] && get_miniProgram(MINI_PROGRAMS.charity, get_page_url(CHARITY_PAGES[ty], { id: i }))) },
  7: { needs: ['srid', 'suid'], open: ({ srid, suid }) => openBound(() => navigate('navigateTo', '/pages/turntable/index', { params: { recordId: srid, userId: suid } })) },
  8: { needs: ['sid'], open: ({ sc, sid }) => get_miniProgram(MINI_PROGRAMS.hotel, get_page_url('/pages/index/hotelDetail', { cityName: sc, hotelID: sid, type: 1 })) },
  9: { needs: ['sid'], open: ({ sid }) => get_miniProgram(MINI_PROGRAMS.idleGoods, get_page_url('/pages/index/indexDetail', { goodsId: sid, type: 1 })) },
}

/** Opens what a link names. False when it names nothing that the app knows; a refusal of the server was shown. */
export async function get_applyGroup(link: DeepLink): Promise<boolean> {
  const values = Object.fromEntries(Object.entries(link).map(([key, value]) => [key, String(value ?? '')]))
  const type = values.t && String(Number(values.t))
  if (!type || !Object.hasOwn(KINDS, type) || !KINDS[type].needs.every(key => values[key]))
    return false
  try {
    await KINDS[type].open(values)
  }
  catch (error) {
    console.debug('link', type, error)
  }
  return true
}

/** Opens what a scanned text names: something of the app, a page of the web; any other text is shown to be copied. */
export async function openScanned(text: string): Promise<void> {
  if (await get_applyGroup(readLaunchLink(text) ?? get_url_obj(text)))
    return
  if (/^https?:\/\/[^/]/i.test(text))
    navigate('navigateTo', '/pages/web/index', { params: { url: text } })
  else if (await confirm(text || '二维码中没有内容', { title: '扫描结果', confirmText: '复制到剪切板' }))
    copy(text)
}
