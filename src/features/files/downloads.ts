import { reactive } from 'vue'
import { localName } from '@/api/download'
import { clearFiles, fetchFile, FileMissing } from '@/platform/files'
import { shelf } from '@/platform/shelf'

/** One file on its way to this device. It goes on when the page that began it has been left. */
export interface Download {
  state: 'looking' | 'absent' | 'running' | 'paused' | 'failed' | 'missing' | 'here'
  /** In whole percents */
  percent: number
  /** Where the copy stands */
  place: string
  /** Begins, or goes on where it was stopped. */
  start: () => Promise<void>
  pause: () => void
  /** Fetches the file anew. */
  again: () => Promise<void>
  /** Hands the copy to the program for it; rejects when that can't be done. */
  open: (title: string) => Promise<void>
}

const known = new Map<string, Download>()

function begin(key: string, address: string, size: number): Download {
  let request: AbortController | undefined
  /** One that was stopped still writes down what has come. */
  let last: Promise<unknown> = Promise.resolve()
  const name = localName(key)

  const download: Download = reactive({
    state: 'looking',
    percent: 0,
    place: '',

    async start() {
      const own = request = new AbortController()
      download.state = 'running'
      try {
        await last
        const coming = fetchFile(await name, address, { progress: share => download.percent = Math.floor(share * 100), signal: own.signal })
        last = coming.catch(() => {})
        await coming
        await arrive()
      }
      catch (error) {
        if (own.signal.aborted)
          return
        console.debug('download', error)
        download.state = error instanceof FileMissing ? 'missing' : 'failed'
      }
    },

    pause() {
      download.state = 'paused'
      request?.abort()
    },

    async again() {
      await (await shelf()).remove(await name)
      download.percent = 0
      await download.start()
    },

    async open(title: string) {
      await (await shelf()).open(await name, title)
    },
  })

  async function arrive() {
    download.place = await (await shelf()).placeOf(await name)
    download.state = 'here'
  }

  async function look() {
    const files = await shelf()
    if (await files.find(await name))
      return arrive()
    const arrived = await files.arrived(await name)
    if (size)
      download.percent = Math.min(100, Math.floor(arrived / size * 100))
    download.state = arrived ? 'paused' : 'absent'
  }
  look().catch((error) => {
    console.error('downloads', error)
    download.state = 'absent'
  })
  return download
}

/** The download of a file, as it stands. Its size tells how far an earlier start of the app has come. */
export function downloadOf(key: string, address: string, size: number): Download {
  if (!known.has(key))
    known.set(key, begin(key, address, size))
  return known.get(key)!
}

export const downloadsSize = async (): Promise<number> => (await shelf()).size()

/** Gives the room of all copies back: whoever wants one again fetches it again. */
export async function clearDownloads(): Promise<void> {
  await clearFiles()
  known.clear()
}
