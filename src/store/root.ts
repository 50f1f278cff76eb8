import type { KvtUser, KvtVipUser } from '@/wire/user'
import { defineStore } from 'pinia'
import { classics } from './skins'

/**
 * What pages of several features share. Any page reads and assigns the fields;
 * a field that mirrors storage is written there by the module that owns it.
 */
export const useRoot = defineStore('root', {
  state: () => ({
    /** Preferences, mirrored in storage. */
    page_font_size: 'page_font_size',
    title_font_size: 'title_font_size',
    content_font_size: 'content_font_size',
    is_teenagers: false,
    /** Dresses the tab pages; `frame/tabBar/skin` changes it. */
    user_skin: classics,
    kvt_user: { kvtUsername: '' } as KvtUser,
    kvt_vip_user: { autoDays: 0 } as KvtVipUser,
    qv_vip: { flag: false },

    /** Set at every return to the front; the first page that checks the version clears it. */
    is_onShow: true,

    /** Unread messages and unread friend requests: together the badge of the chat tab. */
    index_num: 0,
    book_num: 0,
    menu_id: 0,
    index_long_press_show: false,
    plusCircleIndex_show: false,

    /** The number that somebody has just registered, or set a new password for; the sign-in page takes it up. */
    known_account: undefined as undefined | { username: string, area_code: string },
  }),
})
