import type { Download } from '../files/downloads'
import type { FileContent } from './media'
import { toast } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { downloadOf } from '../files/downloads'
import { addressOfFile } from './media'

/** The file that a download page was opened for */
export function useFileDownload(): { file: Pick<FileContent, 'name' | 'size'>, download: Download, open: () => Promise<void> } {
  const { file = '', name = '', size = '' } = usePage().query
  const bytes = Number(size) || 0
  const download = downloadOf(file, `${addressOfFile(file)}?name=${encodeURIComponent(name)}`, bytes)
  return {
    file: { name, size: bytes },
    download,
    open: () => download.open(name).catch((error) => {
      console.debug('file', error)
      toast('文件打开失败，请重新下载')
    }),
  }
}
