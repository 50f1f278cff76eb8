/*
 * Connects a download page with its file: the page's query supplies the file, its displayed name
 * and its size, which select the download.
 */
import type { Download } from '../files/downloads'
import type { FileContent } from './media'
import { toast } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { getDownload } from '../files/downloads'
import { chatFileUrl } from './media'

/** The file for which a download page was opened, with its download state */
export function useFileDownload(): { file: Pick<FileContent, 'name' | 'size'>, download: Download, open: () => Promise<void> } {
  // A missing or non-numeric size becomes 0.
  const { file = '', name = '', size = '' } = usePage().query
  const bytes = Number(size) || 0
  const download = getDownload(file, `${chatFileUrl(file)}?name=${encodeURIComponent(name)}`, bytes)
  return {
    file: { name, size: bytes },
    download,
    // A failed opening ends in a toast, so callers get no rejection from it.
    open: () => download.open(name).catch((error) => {
      console.debug('file', error)
      toast('文件打开失败，请重新下载')
    }),
  }
}
