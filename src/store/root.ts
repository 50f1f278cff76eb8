import type { KvtUser, KvtVipUser } from '@/wire/user'
import { defineStore } from 'pinia'
import { siteinfo } from '@/config/siteinfo'
import { classics } from './skins'

/**
 * What pages of several features share. Any page reads and assigns the fields;
 * a field that mirrors storage is written there by the module that owns it.
 */
export const useRoot = defineStore('root', {
  state: () => ({
    html_url: siteinfo.html_url,
    TX_sdk_appID: siteinfo.roomEngineAppId,

    /** Preferences, mirrored in storage. */
    page_font_size: 'page_font_size',
    title_font_size: 'title_font_size',
    content_font_size: 'content_font_size',
    is_teenagers: false,
    /** Dresses the tab pages; `frame/skin` changes it. */
    user_skin: classics,
    kvt_user: { kvtUsername: '' } as KvtUser,
    kvt_vip_user: { autoDays: 0 } as KvtVipUser,
    qv_vip: { flag: false },

    /** Set at every return to the front; the first page that checks the version clears it. */
    is_onShow: true,
    /** A mini-program has just opened a page: the next show leaves the launch link alone. */
    miniProgram_event: false,
    miniProgram_id_list: [
      '__MINI__3F8A0C7',
      '__MINI__6A4E2B0',
      '__MINI__B05F3D8',
      '__MINI__4C8D1E6',
      '__MINI__C7D2A95',
      '__MINI__E26D4B9',
      '__MINI__9C1E7A2',
    ],

    /** Unread messages and unread friend requests: together the badge of the chat tab. */
    index_num: 0,
    book_num: 0,
    menu_id: 0,
    index_long_press_show: false,
    plusCircleIndex_show: false,

    /** What one page prepares and another draws or sends */
    vq_web_view: '',
    /** What a person is asked who has to show that he is one: a text, or the name of a picture at `q_val_url` */
    q_val: '',
    q_val_url: siteinfo.questionUrl,
    /** The number that somebody has just registered, or set a new password for; the sign-in page takes it up. */
    known_account: undefined as undefined | { username: string, area_code: string },
  }),
})
