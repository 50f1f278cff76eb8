import type { KvtUser, KvtVipUser } from '@/wire/user'
import { defineStore } from 'pinia'
import { classicSkin } from './skins'

/** State that several features share. Change saved fields only through the functions that also save them. */
export const useRoot = defineStore('root', {
  state: () => ({
    /** The saved preferences: the text sizes, and whether teenager mode is on */
    page_font_size: 'page_font_size',
    title_font_size: 'title_font_size',
    content_font_size: 'content_font_size',
    is_teenagers: false,
    /** The skin of the tab pages, changed by `frame/tabBar/skin` */
    user_skin: classicSkin,
    kvt_user: { kvtUsername: '' } as KvtUser,
    kvt_vip_user: { autoDays: 0 } as KvtVipUser,
    qv_vip: { flag: false },

    /** Set when the app comes to the front, and cleared by the next version check */
    is_onShow: true,

    /** The numbers of unread messages and of friend requests; their sum is the chat tab's badge. */
    index_num: 0,
    book_num: 0,
    menu_id: 0,
    index_long_press_show: false,
    plusCircleIndex_show: false,

    /** The telephone number of a new registration or password reset, to fill in on the sign-in page */
    known_account: undefined as undefined | { username: string, area_code: string },
  }),
})
