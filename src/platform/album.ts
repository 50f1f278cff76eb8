import { onPhone } from './shell'

const ALBUM = 'Mivora'

async function albumOfPhone(): Promise<string | undefined> {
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
  if (!reply.ok)
    throw new Error(`album: ${reply.status}`)
  const link = document.createElement('a')
  link.href = URL.createObjectURL(await reply.blob())
  link.download = name
  link.click()
  URL.revokeObjectURL(link.href)
}

const saver = (kind: 'savePhoto' | 'saveVideo') => async (address: string, name: string): Promise<void> => {
  if (!onPhone)
    return offer(address, name)
  const { Media } = await import('@capacitor-community/media')
  await Media[kind]({ path: address, albumIdentifier: await albumOfPhone() })
}

/** They put a file into the phone's album, given by its address; a browser offers it as a download. */
export const savePicture = saver('savePhoto')
export const saveVideo = saver('saveVideo')
