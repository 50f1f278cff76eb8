/** A background picture and its CSS size */
export interface SkinHeader {
  background_img: string
  background_size: string
}

export interface TabIcons {
  iconPath: string
  selectedIconPath: string
}

/** Colours and pictures of the tab pages and the tab bar */
export interface Skin {
  id: string
  name: string
  /** The picture that shows the skin on the page where the user chooses one */
  icon_bj: string
  /** Whether only paying members can use the skin */
  is_vip: boolean
  menu_true_style: { background: string }
  index: SkinHeader
  album: SkinHeader & { release_text: string, release_icon: string, btn_background: string, height: string }
  book: SkinHeader
  live: { background_img: string, height: string }
  moments: SkinHeader
  center: SkinHeader
  tabBar: { color: string, selectedColor: string, backgroundColor: string, list: TabIcons[] }
}

/** The names of the tab icons, in the order of the tabs */
const TAB_ICONS = ['home', 'dynamics', 'live_broadcast', 'find', 'my']

const tabIcons = (selected: string): TabIcons[] => TAB_ICONS.map(icon => ({
  iconPath: `/static/tabbar/${icon}.svg`,
  selectedIconPath: `/static/tabbar/${icon}${selected}.svg`,
}))

const CLASSIC_HEADER = { background_img: '/static/indexBg.svg', background_size: '100% 778rpx' }
const VIP_HEADER = { background_img: '/static/skin/vip/indexBg_vip.svg', background_size: '100% 284rpx' }

export const classicSkin: Skin = {
  id: 'classics',
  name: '经典皮肤',
  icon_bj: '/static/skin/classics/skin_classics_bj.svg',
  is_vip: false,
  menu_true_style: { background: 'linear-gradient(90deg, #09cb8f 0%, rgba(9, 203, 143, 0) 100%)' },
  index: CLASSIC_HEADER,
  album: {
    ...CLASSIC_HEADER,
    release_text: '#FFFFFF',
    release_icon: '/static/album_icon/release_icon.svg',
    btn_background: '#09CB8F',
    height: '778rpx',
  },
  book: CLASSIC_HEADER,
  live: { background_img: CLASSIC_HEADER.background_img, height: '778rpx' },
  moments: CLASSIC_HEADER,
  center: { background_img: '/static/center/center_bj.svg', background_size: '100% 510rpx' },
  tabBar: { color: '#333333', selectedColor: '#44D101', backgroundColor: '#ffffff', list: tabIcons('-active') },
}

const memberSkin: Skin = {
  id: 'vip',
  name: '会员皮肤',
  icon_bj: '/static/skin/vip/skin_vip_bj.svg',
  is_vip: true,
  menu_true_style: { background: 'linear-gradient(90deg, #A5632A 0%, rgba(165, 99, 42, 0) 100%)' },
  index: VIP_HEADER,
  album: {
    ...VIP_HEADER,
    release_text: '#F8D9BD',
    release_icon: '/static/skin/vip/vip_release_icon.svg',
    btn_background: 'linear-gradient(125deg, #60462F 0%, #614730 100%)',
    height: '284rpx',
  },
  book: VIP_HEADER,
  live: { background_img: VIP_HEADER.background_img, height: '284rpx' },
  moments: VIP_HEADER,
  center: { background_img: '/static/skin/vip/center_bj_vip.svg', background_size: '100% 1162rpx' },
  tabBar: { color: '#333333', selectedColor: '#2E2B28', backgroundColor: '#ffffff', list: tabIcons('_vip-active') },
}

/** Returns the skins that are built into the app. */
export const get_skin_list = (): Skin[] => [classicSkin, memberSkin]
