/** Settings of an installation, from the build's environment variables (`VITE_…`). Secrets have no default. */
const env = import.meta.env ?? {}
/**
 * The main server, which also provides every service without a URL of its own. On phones it must be set, because the
 * pages aren't loaded from it.
 */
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
  /** Further servers with files of the app, separated by commas */
  fileHosts: (env.VITE_FILE_HOSTS || '').split(',').filter(Boolean),
  im_host: env.VITE_IM_HOST || `${server.replace(/^http/, 'ws')}/im`,
  livekit_host: env.VITE_LIVEKIT_HOST || '',
  baseUrlShop: env.VITE_SHOP_URL || `${server}/shop`,
  /** Identifies the app to the shop server. */
  shopAuthorization: env.VITE_SHOP_AUTHORIZATION || '',
  /** Base URL of share pages and QR codes; ends with "/". */
  html_url: env.VITE_SHARE_URL || `${server}/share/`,
  /** The 16-character key for encrypted texts in sign-in, payment and train requests, shared with the server */
  aesKey: env.VITE_AES_KEY || '',
  /** If empty, maps and places come from the main server. */
  mapKey: env.VITE_MAP_KEY || '',
  /** The map service's security code, or the URL of a proxy that adds it */
  mapSecurity: env.VITE_MAP_SECURITY || '',
  /** Creates the map previews in messages; may include a key. */
  mapPictureUrl: env.VITE_MAP_PICTURE_URL || `${server}/map/picture`,
  /** Friend requests must include a position. The same one is sent for everyone, to keep the user's own private. */
  requestPlace: { lng: Number(env.VITE_REQUEST_LNG || 116.397428), lat: Number(env.VITE_REQUEST_LAT || 39.90923) },
  /** A streaming server for development, excluded from production builds because its URLs are signed */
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
  /** Maximum size of uploads in MB (1024 × 1024 bytes) */
  img_size: 10,
  video_size: 500,
  file_size: 500,

  appName: 'Mivora',
  appid: '__MINI__7D0E2F4',
  versionName: '4.7.7',
  versionCode: 407007,
  /** The operator, shown in the agreements and under "关于" */
  company: env.VITE_COMPANY || 'Mivora团队',
  companyEnglish: env.VITE_COMPANY_ENGLISH || 'Mivora',
  companyAddress: env.VITE_COMPANY_ADDRESS || '',
  companyEmail: env.VITE_COMPANY_EMAIL || '',
  /** The provider of travel insurance */
  insurer: env.VITE_INSURER || '承保公司',
  /** The service's registration number and the page to look it up */
  icp: env.VITE_ICP || '',
  /** Documentation of the API for group robots */
  robotDocs: env.VITE_ROBOT_DOCS || `${server}/site/robots`,
  /** The default webhook in the form for a new robot */
  robotWebhook: env.VITE_ROBOT_WEBHOOK || '',
  icpUrl: env.VITE_ICP_URL || 'https://beian.miit.gov.cn/',
  /** The ad service's ids for the positions in the app, such as "paidTop=123&paidBottom=124" */
  adSlots: Object.fromEntries(new URLSearchParams(env.VITE_AD_SLOTS)) as Record<string, string>,
  /** Simulates the payment apps in browsers. */
  cashierUrl: env.VITE_CASHIER_URL || `${server}/dev/cashier`,
  /** A payment processor's mini-program in the payment app, for the payment method "jlAlipay" */
  alipayProgram: env.VITE_ALIPAY_PROGRAM || '',
  gameUrl: env.VITE_GAME_URL || `${server}/site/game`,
  newsUrl: env.VITE_NEWS_URL || `${server}/site/news`,
  /** Base URL of the pictures with security questions; ends with "code/". */
  questionUrl: env.VITE_QUESTION_URL || `${server}/site/code/`,
  /** The page from which phones download a new version */
  downloadUrl: env.VITE_DOWNLOAD_URL || `${server}/download`,
  isShowConsole: env.DEV ?? true,
} as const

if (!siteinfo.isShowConsole)
  console.debug = () => {}
