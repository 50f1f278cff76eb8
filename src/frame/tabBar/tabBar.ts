/*
 * Holds the shared reactive state of the tab bar. Skins overwrite its colours and icons, and
 * badges are set by position, so the order of `list` must match the skins' lists and the indexes
 * that callers pass.
 */
import { reactive } from 'vue'

export interface TabItem {
  text: string
  path: string
  iconPath: string
  selectedIconPath: string
  badge: string
}

const tab = (text: string, path: string, icon: string): TabItem => ({
  text,
  path,
  iconPath: `/static/tabbar/${icon}.svg`,
  selectedIconPath: `/static/tabbar/${icon}-active.svg`,
  badge: '',
})

export const tabBar = reactive({
  color: '#333333',
  selectedColor: '#44D101',
  backgroundColor: '#ffffff',
  list: [
    tab('聊天', '/pages/index/index', 'home'),
    tab('动态', '/pages/dynamics/index', 'dynamics'),
    tab('直播', '/pages/live/live_list', 'live_broadcast'),
    tab('生态', '/pages/index/moments', 'find'),
    tab('我的', '/pages/index/center', 'my'),
  ],
})

/** Shows a number on a tab of the tab bar; 0 removes it. */
export function setTabBadge(index: number, count: number): void {
  // 3 becomes '3'; 0 and negative counts become an empty text.
  tabBar.list[index].badge = count > 0 ? String(count) : ''
}
