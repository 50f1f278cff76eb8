/*
 * Checks how files are sorted by origin and how names lead to icons and extensions.
 */
import { expect, it } from 'vitest'
import { get_https_list, getFileType, getImageType, showIconByFileType, toFileWithPreview, toStoredFile } from './files'

// The names are chosen to mislead: the picked file is called "https.png" and the stored URL has no
// "http".
it('distinguishes picked files from stored ones by their kind, not by their URL', () => {
  const picked = toFileWithPreview(new Blob(['x']), 'https.png')
  const stored = toStoredFile('/file/album/1.png')
  expect(get_https_list([stored, picked])).toEqual({ img: [picked], http: ['/file/album/1.png'] })
})

// "x.constructor" must not find the property that plain objects inherit.
it.each([
  ['报表.xls', 'xlsx'],
  ['报表.xlsx', 'xlsx'],
  ['合同.pdf', 'PDF'],
  ['合同.PDF', 'PDF'],
  ['歌.mp3', 'mp3'],
  ['x.constructor', 'file'],
  ['', 'file'],
])('shows %s with the icon %s', (name, icon) => {
  expect(showIconByFileType(name)).toBe(`/static/fileIcon/${icon}.svg`)
})

// "README" has no dot, so the whole name comes back.
it('reads the extension of a file name', () => {
  expect(getImageType('a.GIF')).toEqual(['.gif', undefined])
  expect(getImageType('a.webp')).toEqual(['.jpg', 'jpeg'])
  expect(getFileType('a.tar.gz')).toBe('.gz')
  expect(getFileType('README')).toBe('README')
})
