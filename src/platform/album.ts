import { createRandomId } from '@/common/ids'
import { downloadToFileCache, isProxyPage } from './downloads'
import { getFileCache } from './fileCache'
import { isNativeApp, platform } from './platform'

const ALBUM = 'Mivora'

/**
 * Returns the id of the app's photo album, which is created if missing. Returns undefined on iPhones, where albums
 * would need access to all photos; the picture is saved outside of albums there.
 */
async function getAlbum(): Promise<string | undefined> {
  if (platform === 'ios')
    return undefined
  const { Media } = await import('@capacitor-community/media')
  const find = async () => (await Media.getAlbums()).albums.find(({ name }) => name === ALBUM)?.identifier
  const existing = await find()
  if (existing)
    return existing
  await Media.createAlbum({ name: ALBUM })
  return find()
}

/** Offers a file as a download. It is fetched first, because browsers would open the URL instead. */
async function offerDownload(address: string, name: string): Promise<void> {
  const reply = await fetch(address)
  if (!reply.ok || isProxyPage(reply, name))
    throw new Error(`album: ${reply.status}`)
  const link = document.createElement('a')
  link.href = URL.createObjectURL(await reply.blob())
  link.download = name
  link.click()
  URL.revokeObjectURL(link.href)
}

const EXTENSIONS = { savePhoto: 'jpg', saveVideo: 'mp4' }

const createSaver = (kind: keyof typeof EXTENSIONS) => async (address: string, name: string): Promise<void> => {
  if (!isNativeApp)
    return offerDownload(address, name)
  const { Media } = await import('@capacitor-community/media')
  const files = await getFileCache()
  // The album plug-in can't save a file without an extension. It could also download the file itself, but would block
  // the database meanwhile.
  const file = `${createRandomId()}.${/\.(\w{3,4})$/.exec(name)?.[1] ?? EXTENSIONS[kind]}`
  try {
    await downloadToFileCache(file, address)
    await Media[kind]({ path: await files.pathOf(file), albumIdentifier: await getAlbum() })
  }
  finally {
    await files.remove(file)
  }
}

/** Saves a file to the phone's album; browsers offer it as a download. */
export const savePicture = createSaver('savePhoto')
export const saveVideo = createSaver('saveVideo')
