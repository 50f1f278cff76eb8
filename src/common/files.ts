/** A file that the user has picked on this device */
export interface LocalFile {
  kind: 'local'
  file: Blob
  name: string
  /** A local URL for displaying the file */
  url: string
}

/** A file on the server */
export interface StoredFile {
  kind: 'stored'
  url: string
}

export type AnyFile = LocalFile | StoredFile

export function createLocalFile(file: Blob, name = file instanceof File ? file.name : ''): LocalFile {
  return { kind: 'local', file, name, url: URL.createObjectURL(file) }
}

export const wrapStoredFileUrl = (url: string): StoredFile => ({ kind: 'stored', url })

/** Frees the memory of picked files that are no longer displayed. */
export function releaseFiles(files: readonly AnyFile[]): void {
  for (const file of files) {
    if (file.kind === 'local')
      URL.revokeObjectURL(file.url)
  }
}

/** Splits files into those to be uploaded and the URLs of the others. */
export function get_https_list(files: readonly AnyFile[]): { img: LocalFile[], http: string[] } {
  return {
    img: files.filter(file => file.kind === 'local'),
    http: files.filter(file => file.kind === 'stored').map(file => file.url),
  }
}

const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1)

/** The extension with its dot, or the whole name if there is none */
export function getFileType(name: string): string {
  return name.slice(Math.max(0, name.lastIndexOf('.')))
}

/** The extension for saving a picture and the format for compressing it; GIFs aren't compressed. */
export function getImageType(name: string): [suffix: string, type: 'png' | 'jpeg' | undefined] {
  const extension = extensionOf(name).toLowerCase()
  if (extension === 'png')
    return ['.png', 'png']
  return extension === 'gif' ? ['.gif', undefined] : ['.jpg', 'jpeg']
}

const WITH_ICON = new Set(['png', 'doc', 'docx', 'exe', 'mp3', 'mp4', 'ppt', 'pptx', 'txt', 'gif', 'jpeg', 'jpg', 'xlsx'])
const OTHER_ICONS: Record<string, string> = { xls: 'xlsx', pdf: 'PDF' }

export function showIconByFileType(name = ''): string {
  const extension = extensionOf(name).toLowerCase()
  const icon = WITH_ICON.has(extension) ? extension : Object.hasOwn(OTHER_ICONS, extension) ? OTHER_ICONS[extension] : 'file'
  return `/static/fileIcon/${icon}.svg`
}
