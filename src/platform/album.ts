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

/** Puts a picture, given as a data address, into the phone's album; a browser offers it as a download. */
export async function savePicture(address: string, name: string): Promise<void> {
  if (onPhone) {
    const { Media } = await import('@capacitor-community/media')
    await Media.savePhoto({ path: address, albumIdentifier: await albumOfPhone() })
    return
  }
  const link = document.createElement('a')
  link.href = address
  link.download = name
  link.click()
}
