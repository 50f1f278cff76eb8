/** A file that the user has picked on this device */
export interface LocalFile {
  kind: 'local'
  file: Blob
  name: string
  /** A URL that displays the file on this device, until `revokeFileUrls` is called */
  url: string
}

/** A file that is on the server already */
export interface StoredFile {
  kind: 'stored'
  url: string
}

export type AnyFile = LocalFile | StoredFile

/** Wraps a picked file with a local URL that displays it. The URL takes up memory until `revokeFileUrls` is called. */
export function toFileWithPreview(file: Blob, name = file instanceof File ? file.name : ''): LocalFile {
  return { kind: 'local', file, name, url: URL.createObjectURL(file) }
}

/** Wraps the URL of a file on the server, so that a form can show the file beside newly picked ones. */
export const toStoredFile = (url: string): StoredFile => ({ kind: 'stored', url })

/** Revokes the local URLs of picked files that are no longer displayed, which frees their memory. */
export function revokeFileUrls(files: readonly AnyFile[]): void {
  for (const file of files) {
    if (file.kind === 'local')
      URL.revokeObjectURL(file.url)
  }
}

/** Splits files into those still to be uploaded, `img`, and the URLs of those on the server, `http`. */
export function get_https_list(files: readonly AnyFile[]): { img: LocalFile[], http: string[] } {
  return {
    img: files.filter(file => file.kind === 'local'),
    http: files.filter(file => file.kind === 'stored').map(file => file.url),
  }
}

const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1)

/** Returns the extension of a file name with its dot, or the whole name if it has none. */
export function getFileType(name: string): string {
  return name.slice(Math.max(0, name.lastIndexOf('.')))
}

/**
 * Returns the extension for saving a picture and the format for compressing it. GIFs have no format, because they
 * aren't compressed.
 */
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
