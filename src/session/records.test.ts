/*
 * Runs fetches that overlap each other or a local change against a mocked API, and checks what the
 * store holds afterwards.
 */
import { createPinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { getUserInfo, getVipUserInfo } from '@/api/user'
import { setItem } from '@/store/cache'
import { useRoot } from '@/store/root'
import { useUser } from '@/store/user'
import { get_userInfo, get_vip_user, storeOwnProfileChange } from './records'
import '@/data/testAccount'

vi.mock('@/api/user')

const answer = <Data>(data: Data, ms = 0) => new Promise<{ code: number, message: string, data: Data }>(tell => setTimeout(tell, ms, { code: 200, message: '', data }))

it('keeps the latest data when responses overtake each other or the user makes changes', async () => {
  createApp({}).use(createPinia())
  setItem('kvt_user', { kvtUsername: 'linxia' })
  vi.mocked(getVipUserInfo)
    .mockReturnValueOnce(answer({ data: { autoDays: 0, convertNum: 500 } }, 20))
    .mockReturnValueOnce(answer({ data: { autoDays: 0, convertNum: 20 } }))
  // The first response takes 20 ms and the second 0 ms, so 500 arrives last but must not replace
  // 20.
  await Promise.all([get_vip_user(), get_vip_user()])
  expect(useRoot().kvt_vip_user.convertNum).toBe(20)

  const me = { id: 7, name: '林夏', telephone: '' }
  useUser().SET_USER(me)
  // Only the first fetch succeeds. A refetch after the local change is rejected, so '安娜' can't
  // come from the server.
  vi.mocked(getUserInfo).mockReturnValueOnce(answer(me)).mockRejectedValue(new Error('offline'))
  const asked = get_userInfo()
  storeOwnProfileChange({ name: '安娜' })
  await asked
  expect(useUser().user?.name).toBe('安娜')
})
