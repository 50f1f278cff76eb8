interface ImportMetaEnv {
  readonly VITE_BASE_URL?: string
  readonly VITE_IM_HOST?: string
  readonly VITE_LIVEKIT_HOST?: string
  readonly VITE_SHOP_URL?: string
  readonly VITE_SHOP_AUTHORIZATION?: string
  readonly VITE_SHARE_URL?: string
  readonly VITE_AES_KEY?: string
  readonly VITE_MAP_KEY?: string
  readonly VITE_ROOM_ENGINE_APP_ID?: string
  readonly VITE_TURN_HOST?: string
  readonly VITE_TURN_USERNAME?: string
  readonly VITE_TURN_PASSWORD?: string
  readonly VITE_STUN_HOST?: string
  readonly VITE_ICP?: string
  readonly VITE_DOWNLOAD_URL?: string
}
