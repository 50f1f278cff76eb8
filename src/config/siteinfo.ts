/** Settings of a deployment. Values come from the build's environment (`VITE_…`); secrets have no default here. */
const env = import.meta.env ?? {}
/** On a phone the pages come from the phone: whatever isn't set apart stands where the server does. */
const server = (env.VITE_BASE_URL || globalThis.location?.origin || '').replace(/\/+$/, '')

export interface IceServer {
  uri: string
  username?: string
  password?: string
}

function iceServers(): IceServer[] {
  const servers: IceServer[] = []
  if (env.VITE_TURN_HOST)
    servers.push({ uri: `turn:${env.VITE_TURN_HOST}:3478`, username: env.VITE_TURN_USERNAME, password: env.VITE_TURN_PASSWORD })
  if (env.VITE_STUN_HOST)
    servers.push({ uri: `stun:${env.VITE_STUN_HOST}:19302` })
  return servers
}

export const siteinfo = {
  baseUrl: server,
  /** Other addresses that keep files of the app, with commas between them */
  fileHosts: (env.VITE_FILE_HOSTS || '').split(',').filter(Boolean),
  im_host: env.VITE_IM_HOST || `${server.replace(/^http/, 'ws')}/im`,
  livekit_host: env.VITE_LIVEKIT_HOST || '',
  baseUrlShop: env.VITE_SHOP_URL || `${server}/shop`,
  /** What the shop server knows this app by */
  shopAuthorization: env.VITE_SHOP_AUTHORIZATION || '',
  /** Base of share pages and QR codes; ends with "/". */
  html_url: env.VITE_SHARE_URL || `${server}/share/`,
  /** 16 characters that the server shares; the sign-in, pay and railway texts travel under it. */
  aesKey: env.VITE_AES_KEY || '',
  /** Without it maps and places come from the main server. */
  mapKey: env.VITE_MAP_KEY || '',
  /** What the map service wants beside the key: the address of a server that adds the security code, or that code itself */
  mapSecurity: env.VITE_MAP_SECURITY || '',
  /** Draws the small maps of messages; may hold a key of its own. */
  mapPictureUrl: env.VITE_MAP_PICTURE_URL || `${server}/map/picture`,
  /** Friend requests name a place. It is the same for everybody: nobody's own leaves the device. */
  requestPlace: { lng: Number(env.VITE_REQUEST_LNG || 116.397428), lat: Number(env.VITE_REQUEST_LAT || 39.90923) },
  /** A streaming server that builders try out; its addresses are signed, and stand in no app that people get. */
  livePushUrl: env.MODE === 'production' ? '' : env.VITE_LIVE_PUSH_URL || '',
  livePlayUrl: env.MODE === 'production' ? '' : env.VITE_LIVE_PLAY_URL || '',

  avatarConst: '/file/user-icon/',
  groupAvatar: '/file/group-icon/',
  userBanner: '/file/user-banner/',
  chatImage: '/file/chat-space/',
  friendImage: '/file/moment-space/',
  friendBanner: '/file/moment-wallpaper/',
  emoticonLogo: '/file/emoticon-logo/',
  emoticon: '/file/emoticon-item/',
  micro: '/file/micro-server-icon/',
  robotAcatar: '/file/robot-logo/',
  robotLogo: 'robot-logo',
  groupIconBucket: 'group-icon',
  userIconBucket: 'user-icon',

  iceServers: iceServers(),
  rtcGroupMemberLimit: 200,
  /** Largest uploads, in MB of 1024 × 1024 bytes. */
  img_size: 10,
  video_size: 500,
  file_size: 500,

  appName: 'Mivora',
  appid: '__MINI__7D0E2F4',
  versionName: '4.7.7',
  versionCode: 407007,
  /** Who runs the service; stands in the agreements and under "关于". */
  company: env.VITE_COMPANY || 'Mivora团队',
  companyEnglish: env.VITE_COMPANY_ENGLISH || 'Mivora',
  companyAddress: env.VITE_COMPANY_ADDRESS || '',
  companyEmail: env.VITE_COMPANY_EMAIL || '',
  /** Who insures journeys */
  insurer: env.VITE_INSURER || '承保公司',
  /** The number under which the service is registered, and where anybody can look it up */
  icp: env.VITE_ICP || '',
  /** The documentation of the interface of group robots */
  robotDocs: env.VITE_ROBOT_DOCS || `${server}/site/robots`,
  /** Stands in the form of a new robot. */
  robotWebhook: env.VITE_ROBOT_WEBHOOK || '',
  icpUrl: env.VITE_ICP_URL || 'https://beian.miit.gov.cn/',
  /** What the service that shows advertisements knows the app's places by: "paidTop=123&paidBottom=124" */
  adSlots: Object.fromEntries(new URLSearchParams(env.VITE_AD_SLOTS)) as Record<string, string>,
  /** Plays the payment apps in browsers, which have none. */
  cashierUrl: env.VITE_CASHIER_URL || `${server}/dev/cashier`,
  /** The service of a payment processor within the payment app, for the channel "jlAlipay" */
  alipayProgram: env.VITE_ALIPAY_PROGRAM || '',
  gameUrl: env.VITE_GAME_URL || `${server}/site/game`,
  newsUrl: env.VITE_NEWS_URL || `${server}/site/news`,
  /** Where the pictures of questions stand; ends in "code/". */
  questionUrl: env.VITE_QUESTION_URL || `${server}/site/code/`,
  /** Where phones fetch a new version */
  downloadUrl: env.VITE_DOWNLOAD_URL || `${server}/download`,
  isShowConsole: env.DEV ?? true,
} as const

if (!siteinfo.isShowConsole)
  console.debug = () => {}
