import { getItem } from '@/store/cache'
import { useRoot } from '@/store/root'
import { classicSkin, get_skin_list } from '@/store/skins'
import { tabBar } from './tabBar'

export function get_tabBar_skin(): void {
  const { list, ...colours } = useRoot().user_skin.tabBar
  Object.assign(tabBar, colours)
  list.forEach((icons, index) => Object.assign(tabBar.list[index], icons))
}

/** Applies the skin saved on this device, or the classic skin if there is none. */
export function get_user_skin_A(): void {
  const id = getItem('user_skin')
  useRoot().user_skin = get_skin_list().find(skin => skin.id === id) ?? classicSkin
  get_tabBar_skin()
}
