import { hint_text } from '@/frame/overlays'
import { fetchFile } from '@/platform/files'
import { shelf } from '@/platform/shelf'
import { useUser } from '@/store/user'

const MOST_TRIES = 3

export interface DownloadOptions {
  /** The file isn't here yet: it begins to come. */
  onStart?: () => void
  /** In whole percents */
  onProgress?: (percent: number) => void
}

/** Whatever a key holds, the name on the disk is our own. Only its ending stays: it tells which program opens the file. */
export async function localName(key: string): Promise<string> {
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(key))
  const [ending = ''] = /\.\w{1,8}$/.exec(key) ?? []
  return Array.from(new Uint8Array(hash), byte => byte.toString(16).padStart(2, '0')).join('') + ending.toLowerCase()
}

const running = new Map<string, Promise<void>>()

async function bring(name: string, key: string, address: string, onProgress?: (percent: number) => void): Promise<void> {
  const user = useUser()
  user.videoLoading = key
  try {
    for (let left = MOST_TRIES - 1; ; left--) {
      try {
        return await fetchFile(name, address, { progress: share => onProgress?.(Math.floor(share * 100)) })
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
 * The address of a file on this device. It is fetched once: whoever asks while it comes waits for the same download,
 * and half a file never counts as one.
 */
export async function get_pic_url(address: string, key: string, { onStart, onProgress }: DownloadOptions = {}): Promise<string> {
  const files = await shelf()
  const name = await localName(key)
  const known = await files.find(name)
  if (known)
    return known
  onStart?.()
  if (!running.has(name))
    running.set(name, bring(name, key, address, onProgress).finally(() => running.delete(name)))
  await running.get(name)
  return (await files.find(name))!
}
