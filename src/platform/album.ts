import { uniqueName } from '@/common/ids'
import { fetchFile, isProxyPage } from './files'
import { shelf } from './shelf'
import { onPhone, shell } from './shell'

const ALBUM = 'Mivora'

/** iPhones ask for all pictures before they tell of albums, but let anybody add one. */
async function albumOfPhone(): Promise<string | undefined> {
  if (shell === 'ios')
    return undefined
  const { Media } = await import('@capacitor-community/media')
  const find = async () => (await Media.getAlbums()).albums.find(({ name }) => name === ALBUM)?.identifier
  const known = await find()
  if (known)
    return known
  await Media.createAlbum({ name: ALBUM })
  return find()
}

/** A file of the web is fetched first: a browser would open it instead of keeping it. */
async function offer(address: string, name: string): Promise<void> {
  const reply = await fetch(address)
  if (!reply.ok || isProxyPage(reply, name))
    throw new Error(`album: ${reply.status}`)
  const link = document.createElement('a')
  link.href = URL.createObjectURL(await reply.blob())
  link.download = name
  link.click()
  URL.revokeObjectURL(link.href)
}

const ENDINGS = { savePhoto: 'jpg', saveVideo: 'mp4' }

const saver = (kind: keyof typeof ENDINGS) => async (address: string, name: string): Promise<void> => {
  if (!onPhone)
    return offer(address, name)
  const { Media } = await import('@capacitor-community/media')
  const files = await shelf()
  // Phones take files by their endings. Anything else they would load whole, while every question to the database waits.
  const file = `${uniqueName()}.${/\.(\w{3,4})$/.exec(name)?.[1] ?? ENDINGS[kind]}`
  try {
    await fetchFile(file, address)
    await Media[kind]({ path: await files.placeOf(file), albumIdentifier: await albumOfPhone() })
  }
  finally {
    await files.remove(file)
  }
}

/** Each takes the address of a file and puts the file into the phone's album. A browser offers it as a download. */
export const savePicture = saver('savePhoto')
export const saveVideo = saver('saveVideo')
