/** Settings of an installation, from the build's environment variables (`VITE_…`). Secrets have no default. */
const env = import.meta.env ?? {}
/**
 * The main server's URL. It also provides every service without a URL of its own here. Builds for phones must set it,
 * because their pages aren't loaded from the server.
 */
const mainServerUrl = (env.VITE_BASE_URL || globalThis.location?.origin || '').replace(/\/+$/, '')

export interface IceServer {
  uri: string
  username?: string
  password?: string
}

function createIceServers(): IceServer[] {
  const servers: IceServer[] = []
  if (env.VITE_TURN_HOST)
    servers.push({ uri: `turn:${env.VITE_TURN_HOST}:3478`, username: env.VITE_TURN_USERNAME, password: env.VITE_TURN_PASSWORD })
  if (env.VITE_STUN_HOST)
    servers.push({ uri: `stun:${env.VITE_STUN_HOST}:19302` })
  return servers
}

export const siteinfo = {
  baseUrl: mainServerUrl,
  /** URLs of other servers whose pictures the app may load. In the environment variable, commas separate them. */
  fileHosts: (env.VITE_FILE_HOSTS || '').split(',').filter(Boolean),
  im_host: env.VITE_IM_HOST || `${mainServerUrl.replace(/^http/, 'ws')}/im`,
  livekit_host: env.VITE_LIVEKIT_HOST || '',
  baseUrlShop: env.VITE_SHOP_URL || `${mainServerUrl}/shop`,
  /** The `Authorization` header in requests to the shop server, which identifies the app */
  shopAuthorization: env.VITE_SHOP_AUTHORIZATION || '',
  /** Base URL of shared links and of the links in QR codes; ends with "/". */
  html_url: env.VITE_SHARE_URL || `${mainServerUrl}/share/`,
  /**
   * The 16-character key with which the app encrypts sensitive fields in requests, such as passwords. The server must
   * have the same one.
   */
  aesKey: env.VITE_AES_KEY || '',
  /** The key for the map service. If empty, maps and places come from the main server. */
  mapKey: env.VITE_MAP_KEY || '',
  /** The map service's security code, or the URL of a proxy that adds the code to requests */
  mapSecurity: env.VITE_MAP_SECURITY || '',
  /** URL that returns the small map picture in location messages; may include a key. */
  mapPictureUrl: env.VITE_MAP_PICTURE_URL || `${mainServerUrl}/map/picture`,
  /**
   * The position sent with friend requests and when listing them, because the server requires one. It is the same for
   * all users, so that nobody's real position is revealed.
   */
  requestPlace: { lng: Number(env.VITE_REQUEST_LNG || 116.397428), lat: Number(env.VITE_REQUEST_LAT || 39.90923) },
  /**
   * The streaming server's URLs for the sample pages in `src/samples/liveWeb`. Production builds must not include them,
   * because they contain signatures.
   */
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

  iceServers: createIceServers(),
  rtcGroupMemberLimit: 200,
  /** Maximum sizes of an uploaded picture, video and other file, in MB (1024 × 1024 bytes) */
  img_size: 10,
  video_size: 500,
  file_size: 500,

  appName: 'Mivora',
  appid: '__MINI__7D0E2F4',
  versionName: '4.7.7',
  versionCode: 407007,
  /** The company that operates the app, named in the agreements and under "关于" */
  company: env.VITE_COMPANY || 'Mivora团队',
  companyEnglish: env.VITE_COMPANY_ENGLISH || 'Mivora',
  companyAddress: env.VITE_COMPANY_ADDRESS || '',
  companyEmail: env.VITE_COMPANY_EMAIL || '',
  /** The company that provides the insurance offered with train tickets */
  insurer: env.VITE_INSURER || '承保公司',
  /** The official registration number of the service, shown under "关于". `icpUrl` is the page to look it up. */
  icp: env.VITE_ICP || '',
  /** URL of the API documentation for group robots */
  robotDocs: env.VITE_ROBOT_DOCS || `${mainServerUrl}/site/robots`,
  /** The webhook URL that the form for a new group robot contains at first */
  robotWebhook: env.VITE_ROBOT_WEBHOOK || '',
  icpUrl: env.VITE_ICP_URL || 'https://beian.miit.gov.cn/',
  /**
   * The ad service's ids for the places in the app that show ads. The environment variable is text such as
   * "paidTop=123&paidBottom=124".
   */
  adSlots: Object.fromEntries(new URLSearchParams(env.VITE_AD_SLOTS)) as Record<string, string>,
  /** Base URL of the pages that simulate the payment apps in browsers */
  cashierUrl: env.VITE_CASHIER_URL || `${mainServerUrl}/dev/cashier`,
  /** Id of the mini-program that the payment app opens for the payment method "jlAlipay" */
  alipayProgram: env.VITE_ALIPAY_PROGRAM || '',
  gameUrl: env.VITE_GAME_URL || `${mainServerUrl}/site/game`,
  newsUrl: env.VITE_NEWS_URL || `${mainServerUrl}/site/news`,
  /** Base URL of the pictures with questions that prove that the user is human; ends with "code/". */
  questionUrl: env.VITE_QUESTION_URL || `${mainServerUrl}/site/code/`,
  /** The web page from which users download a new version of the app */
  downloadUrl: env.VITE_DOWNLOAD_URL || `${mainServerUrl}/download`,
  isShowConsole: env.DEV ?? true,
} as const

if (!siteinfo.isShowConsole)
  console.debug = () => {}
