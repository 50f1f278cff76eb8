import { hint_text } from '@/frame/overlays'
import { downloadToFileCache } from '@/platform/downloads'
import { getFileCache } from '@/platform/fileCache'
import { useUser } from '@/store/user'

const MAX_ATTEMPTS = 3

export interface DownloadCallbacks {
  /** Called when the download starts, but not if the file is on the device already. */
  onStart?: () => void
  /** Called with the downloaded share in whole percent. */
  onProgress?: (percent: number) => void
}

/**
 * Returns the safe local name that a file always gets: the hash of its key, and the extension, which decides which app
 * opens the file.
 */
export async function toLocalFileName(key: string): Promise<string> {
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(key))
  const [extension = ''] = /\.\w{1,8}$/.exec(key) ?? []
  return Array.from(new Uint8Array(hash), byte => byte.toString(16).padStart(2, '0')).join('') + extension.toLowerCase()
}

const running = new Map<string, Promise<void>>()

async function downloadWithRetry(name: string, key: string, address: string, onProgress?: (percent: number) => void): Promise<void> {
  const user = useUser()
  user.videoLoading = key
  try {
    for (let left = MAX_ATTEMPTS - 1; ; left--) {
      try {
        return await downloadToFileCache(name, address, { progress: share => onProgress?.(Math.floor(share * 100)) })
      }
      catch (error) {
        console.debug('download', left, error)
        if (!left)
          throw error
      }
    }
  }
  catch (error) {
    hint_text('下载失败，请稍后重试')
    throw error
  }
  finally {
    if (user.videoLoading === key)
      user.videoLoading = false
  }
}

/**
 * Returns the local URL of a file, after downloading it completely if needed. Concurrent calls share one download.
 * Shows a message if the download fails.
 */
export async function get_pic_url(address: string, key: string, { onStart, onProgress }: DownloadCallbacks = {}): Promise<string> {
  const files = await getFileCache()
  const name = await toLocalFileName(key)
  const existing = await files.find(name)
  if (existing)
    return existing
  onStart?.()
  if (!running.has(name))
    running.set(name, downloadWithRetry(name, key, address, onProgress).finally(() => running.delete(name)))
  await running.get(name)
  return (await files.find(name))!
}
