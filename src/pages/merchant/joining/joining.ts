/*
 * Prepares what a merchant enters to join, from the empty or saved state to the values that are
 * sent. Texts and pictures are kept apart, because pictures are files here but strings in
 * `JoiningForm`. `check` looks at both without changing them, and `uploadPictures` exchanges the
 * files for strings, reporting its progress through `keep`.
 */
import type { AnyFile } from '@/common/fileKinds'
import type { JoiningForm, StoreApplication } from '@/wire/merchants'
import { upload_file } from '@/api/upload'
import { releaseFiles, storedFile } from '@/common/fileKinds'
import { STORE_LIMITS, STORE_NATURE } from '@/wire/merchants'

/**
 * The omitted fields are those of `Pictures`, which `uploadPictures` returns under the same names
 * as strings.
 */
export type Texts = Omit<JoiningForm, 'avatarImg' | 'cardImgFront' | 'cardImgReverse' | 'businessLicense' | 'photoAlbumList'>

/** Pictures are files until they are sent: picked ones, or ones that the server has. */
export interface Pictures {
  avatarImg?: AnyFile
  cardImgFront?: AnyFile
  cardImgReverse?: AnyFile
  businessLicense?: AnyFile
  photoAlbumList: AnyFile[]
}

/**
 * `textsOf` takes its list of fields from these keys, so a new text field needs an entry here,
 * even if it starts empty. The preset hours already satisfy the two rules for `hours` in `check`.
 */
export const NEW_TEXTS: Texts = {
  storeName: '',
  storeNature: STORE_NATURE.person,
  storeType: 0,
  storeTypeName: '',
  openHoursStart: '08:00',
  openHoursEnd: '20:00',
  storePhone: '',
  pname: '',
  cityname: '',
  adname: '',
  detailAddress: '',
  lng: 0,
  lat: 0,
  introduce: '',
}

export function textsOf(store: StoreApplication): Texts {
  return Object.fromEntries(Object.keys(NEW_TEXTS).map(name => [name, store[name as keyof Texts]])) as unknown as Texts
}

export function picturesOf(store: StoreApplication): Pictures {
  // Without this test, an empty address would become a file object, which is truthy and would pass
  // as a picture in `check`.
  const file = (address: string) => address ? storedFile(address) : undefined
  return {
    avatarImg: file(store.avatarImg),
    cardImgFront: file(store.cardImgFront),
    cardImgReverse: file(store.cardImgReverse),
    businessLicense: store.storeNature === STORE_NATURE.enterprise ? file(store.businessLicense) : undefined,
    photoAlbumList: store.photoAlbumList.map(storedFile),
  }
}

export type Part = 'storeName' | 'avatarImg' | 'storeType' | 'hours' | 'storePhone' | 'place' | 'papers' | 'introduce' | 'album'

/** What is wrong with each part, in the order in which they stand */
export function check(texts: Texts, pictures: Pictures): Partial<Record<Part, string>> {
  // Takes the first number of each limit, which serves as the minimum.
  const { album: [fewest], introduce: [shortest] } = STORE_LIMITS
  // A part's general rule stands before its stricter one. With a minimum of 3 pictures, an empty
  // album breaks both rules and gets the first message, while 2 pictures break only the second and
  // get the one with the number.
  const rules: [Part, unknown, string][] = [
    ['storeName', texts.storeName.trim(), '请填写商户名称'],
    ['avatarImg', pictures.avatarImg, '商户头像'],
    ['storeType', texts.storeTypeName, '请选择商户类型'],
    ['hours', texts.openHoursStart, '请选择开始时间'],
    ['hours', texts.openHoursEnd, '请选择结束时间'],
    ['storePhone', texts.storePhone.trim(), '请输入商户电话'],
    ['place', texts.pname, '请选择商户地址'],
    ['place', texts.detailAddress.trim(), '请输入详细地址'],
    ['papers', pictures.cardImgFront, '请上传身份证人像面'],
    ['papers', pictures.cardImgReverse, '请上传身份证国微面'],
    ['papers', pictures.businessLicense || texts.storeNature !== STORE_NATURE.enterprise, '请上传营业执照'],
    ['introduce', texts.introduce.trim(), '请输入商户业务介绍和商品介绍'],
    ['introduce', texts.introduce.trim().length >= shortest, `商户介绍最少输入${shortest}个字`],
    ['album', pictures.photoAlbumList.length, '请选择商户相册'],
    ['album', pictures.photoAlbumList.length >= fewest, `最少选择${fewest}张商户图片`],
  ]
  // Parts without a fault get no key, so an empty object means that everything is filled in.
  const wrong: Partial<Record<Part, string>> = {}
  for (const [part, holds, message] of rules) {
    if (!holds)
      wrong[part] ??= message
  }
  return wrong
}

/** What the server gave goes back as it came; what was uploaded just now goes by its path. */
const addressOf = (file: AnyFile) => 'min_url' in file ? String(file.min_url) : file.url

/**
 * Puts the uploaded files in the places of the picked ones and leaves those of kind `stored` as
 * they are. This needs a result from `upload_file` at the same index for each picked file.
 */
async function stored(files: AnyFile[]): Promise<AnyFile[]> {
  const sent = await upload_file(files, 'storeOffline')
  return files.map((file, index) => file.kind === 'stored' ? file : sent[index])
}

/** Sends what the server doesn't have yet. What it has got once isn't sent again with the next try: `keep` takes it. */
export async function uploadPictures(pictures: Pictures, nature: number, keep: (sent: Partial<Pictures>) => void) {
  async function send(name: Exclude<keyof Pictures, 'photoAlbumList'>): Promise<string> {
    const file = pictures[name]
    // An absent picture gives an empty string, as does a licence if the nature isn't enterprise.
    if (!file || (name === 'businessLicense' && nature !== STORE_NATURE.enterprise))
      return ''
    const [sent] = await stored([file])
    releaseFiles([file])
    // Called after each single picture, not at the end, so that a later failure doesn't undo what
    // has been sent. The computed key makes an object with just this picture, which the caller has
    // to merge into the others.
    keep({ [name]: sent })
    return addressOf(sent)
  }
  // The elements of the array are evaluated in order, so each upload waits for the one before it.
  const [avatarImg, cardImgFront, cardImgReverse, businessLicense] = [await send('avatarImg'), await send('cardImgFront'), await send('cardImgReverse'), await send('businessLicense')]
  const photoAlbumList = await stored(pictures.photoAlbumList)
  releaseFiles(pictures.photoAlbumList)
  // Hands over the complete album, including the pictures that the server already had, so it can
  // replace the old list.
  keep({ photoAlbumList })
  return { avatarImg, cardImgFront, cardImgReverse, businessLicense, photoAlbumList: photoAlbumList.map(addressOf) }
}
