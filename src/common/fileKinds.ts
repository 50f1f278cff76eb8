/** A file that the user picked on this device. */
export interface LocalFile {
  kind: 'local'
  file: Blob
  name: string
  /** Shows the file in a picture or a player. */
  url: string
}

/** A file that the server holds. */
export interface StoredFile {
  kind: 'stored'
  url: string
}

export type AnyFile = LocalFile | StoredFile

export function localFile(file: Blob, name = file instanceof File ? file.name : ''): LocalFile {
  return { kind: 'local', file, name, url: URL.createObjectURL(file) }
}

export const storedFile = (url: string): StoredFile => ({ kind: 'stored', url })

/** Gives the memory of picked files back once nothing shows them any more. */
export function releaseFiles(files: readonly AnyFile[]): void {
  for (const file of files) {
    if (file.kind === 'local')
      URL.revokeObjectURL(file.url)
  }
}

/** Splits a mixed list into what is still to upload and the addresses of the rest. */
export function get_https_list(files: readonly AnyFile[]): { img: LocalFile[], http: string[] } {
  return {
    img: files.filter(file => file.kind === 'local'),
    http: files.filter(file => file.kind === 'stored').map(file => file.url),
  }
}

const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1)

/** From its last dot on; the whole name when it has none. */
export function getFileType(name: string): string {
  return name.slice(Math.max(0, name.lastIndexOf('.')))
}

/** The suffix that a picture is kept under and the type it is made smaller as; a moving picture stays whole. */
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
