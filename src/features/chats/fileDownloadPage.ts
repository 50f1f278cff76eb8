import type { DownloadController } from '../files/downloads'
import type { FileContent } from './media'
import { toast } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { getDownloadController } from '../files/downloads'
import { serverUrlOfChatFile } from './media'

/**
 * For the pages that download a file from a chat. Returns the file named in the page's URL, its download, and a
 * function that opens the downloaded copy.
 */
export function useFileDownloadPage(): { file: Pick<FileContent, 'name' | 'size'>, download: DownloadController, open: () => Promise<void> } {
  const { file = '', name = '', size = '' } = usePage().query
  const bytes = Number(size) || 0
  const download = getDownloadController(file, `${serverUrlOfChatFile(file)}?name=${encodeURIComponent(name)}`, bytes)
  return {
    file: { name, size: bytes },
    download,
    open: () => download.open(name).catch((error) => {
      console.debug('file', error)
      toast('文件打开失败，请重新下载')
    }),
  }
}
