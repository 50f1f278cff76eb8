import { reactive } from 'vue'
import { toLocalFileName } from '@/api/download'
import { deleteAllDownloads, downloadToFileCache, FileMissing } from '@/platform/downloads'
import { getFileCache } from '@/platform/fileCache'

/**
 * Starts, pauses and observes the download of one file, which continues when the user leaves the page that started it.
 * The state 'missing' means that the server doesn't have the file any more; 'here', that it's downloaded.
 */
export interface DownloadController {
  state: 'looking' | 'absent' | 'running' | 'paused' | 'failed' | 'missing' | 'here'
  percent: number
  /** URL of the downloaded copy */
  url: string
  /** Starts the download, or resumes it. */
  start: () => Promise<void>
  pause: () => void
  /** Downloads the file again from the beginning. */
  restart: () => Promise<void>
  /** Opens the downloaded copy in another app; rejects if no app can open this kind of file. */
  open: (title: string) => Promise<void>
}

const downloads = new Map<string, DownloadController>()

function createDownloadController(key: string, address: string, size: number): DownloadController {
  let request: AbortController | undefined
  /** The latest transfer. After a pause it may still be writing to the file, so the next one waits for it. */
  let previousRun: Promise<unknown> = Promise.resolve()
  const name = toLocalFileName(key)

  const download: DownloadController = reactive({
    state: 'looking',
    percent: 0,
    url: '',

    async start() {
      const ownRequest = request = new AbortController()
      download.state = 'running'
      try {
        await previousRun
        const transfer = downloadToFileCache(await name, address, { progress: share => download.percent = Math.floor(share * 100), signal: ownRequest.signal })
        previousRun = transfer.catch(() => {})
        await transfer
        await markAsDownloaded()
      }
      catch (error) {
        if (ownRequest.signal.aborted)
          return
        console.debug('download', error)
        download.state = error instanceof FileMissing ? 'missing' : 'failed'
      }
    },

    pause() {
      download.state = 'paused'
      request?.abort()
    },

    async restart() {
      await (await getFileCache()).remove(await name)
      download.percent = 0
      await download.start()
    },

    async open(title: string) {
      await (await getFileCache()).open(await name, title)
    },
  })

  async function markAsDownloaded() {
    download.url = await (await getFileCache()).pathOf(await name)
    download.state = 'here'
  }

  async function checkStored() {
    const files = await getFileCache()
    if (await files.find(await name))
      return markAsDownloaded()
    const downloadedBytes = await files.downloadedSize(await name)
    if (size)
      download.percent = Math.min(100, Math.floor(downloadedBytes / size * 100))
    download.state = downloadedBytes ? 'paused' : 'absent'
  }
  checkStored().catch((error) => {
    console.error('downloads', error)
    download.state = 'absent'
  })
  return download
}

/**
 * Returns the controller of a file's download, the same one for all pages. Doesn't start the download. `size` is the
 * size of the whole file, to calculate the progress of a partial download.
 */
export function getDownloadController(key: string, address: string, size: number): DownloadController {
  if (!downloads.has(key))
    downloads.set(key, createDownloadController(key, address, size))
  return downloads.get(key)!
}

export const totalDownloadSize = async (): Promise<number> => (await getFileCache()).size()

/** Stops all downloads and deletes the downloaded copies, to free storage. */
export async function clearDownloads(): Promise<void> {
  await deleteAllDownloads()
  downloads.clear()
}
