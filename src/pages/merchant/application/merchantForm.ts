/*
 * Converts a merchant application between its wire format, in which pictures are strings, and the
 * form's state, in which they are files. `toFormTexts` and `toFormPictures` split a saved
 * application into texts and pictures, and `findFormErrors` checks both. `uploadPictures` then
 * turns the files back into the strings that complete the texts to an application.
 */
import type { AnyFile } from '@/common/files'
import type { MerchantApplicationForm, StoreApplication } from '@/wire/merchants'
import { upload_file } from '@/api/upload'
import { revokeFileUrls, toStoredFile } from '@/common/files'
import { STORE_LIMITS, STORE_NATURE } from '@/wire/merchants'

export type MerchantTexts = Omit<MerchantApplicationForm, 'avatarImg' | 'cardImgFront' | 'cardImgReverse' | 'businessLicense' | 'photoAlbumList'>

/** The form's pictures: picked on this device or already stored on the server */
export interface MerchantPictures {
  avatarImg?: AnyFile
  cardImgFront?: AnyFile
  cardImgReverse?: AnyFile
  businessLicense?: AnyFile
  photoAlbumList: AnyFile[]
}

/**
 * Besides the initial values, this determines which fields `toFormTexts` copies: a text field that
 * is missing here gets lost when a saved application is edited.
 */
export const EMPTY_TEXTS: MerchantTexts = {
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

export function toFormTexts(store: StoreApplication): MerchantTexts {
  // Copies by the keys of `EMPTY_TEXTS`, so other fields of the store stay out of the form.
  // `Object.fromEntries` loses the key names in its type, hence the cast.
  return Object.fromEntries(Object.keys(EMPTY_TEXTS).map(name => [name, store[name as keyof MerchantTexts]])) as unknown as MerchantTexts
}

export function toFormPictures(store: StoreApplication): MerchantPictures {
  // An empty address becomes `undefined`, not a file without an address, so that `findFormErrors`
  // reports the picture as missing.
  const file = (address: string) => address ? toStoredFile(address) : undefined
  return {
    avatarImg: file(store.avatarImg),
    cardImgFront: file(store.cardImgFront),
    cardImgReverse: file(store.cardImgReverse),
    businessLicense: store.storeNature === STORE_NATURE.enterprise ? file(store.businessLicense) : undefined,
    photoAlbumList: store.photoAlbumList.map(toStoredFile),
  }
}

export type FormSectionName = 'storeName' | 'avatarImg' | 'storeType' | 'hours' | 'storePhone' | 'place' | 'papers' | 'introduce' | 'album'

/** Returns the error message of each section that is incomplete. */
export function findFormErrors(texts: MerchantTexts, pictures: MerchantPictures): Partial<Record<FormSectionName, string>> {
  const { album: [minPictures], introduce: [minLength] } = STORE_LIMITS
  // Each rule has a section, a value that must be truthy, and a message. Where a section has
  // several rules, their order decides which message appears: an empty introduction breaks both of
  // its rules, but gets the request to enter one, not the minimum length. The licence rule holds
  // for every nature except enterprise.
  const rules: [FormSectionName, unknown, string][] = [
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
    ['introduce', texts.introduce.trim().length >= minLength, `商户介绍最少输入${minLength}个字`],
    ['album', pictures.photoAlbumList.length, '请选择商户相册'],
    ['album', pictures.photoAlbumList.length >= minPictures, `最少选择${minPictures}张商户图片`],
  ]
  const errors: Partial<Record<FormSectionName, string>> = {}
  for (const [part, isValid, message] of rules) {
    // `??=` keeps the message of the first broken rule in a section.
    if (!isValid)
      errors[part] ??= message
  }
  return errors
}

/** What the application contains for a picture: the address of one from the server, the upload path of a new one */
const pathOf = (file: AnyFile) => 'min_url' in file ? String(file.min_url) : file.url

/**
 * Returns the files in their given order, with stored ones unchanged. New ones are matched by
 * index, so the results of `upload_file` must line up with `files`, stored ones included.
 */
async function uploadNew(files: AnyFile[]): Promise<AnyFile[]> {
  const sent = await upload_file(files, 'storeOffline')
  return files.map((file, index) => file.kind === 'stored' ? file : sent[index])
}

/**
 * Uploads the form's new pictures and returns the paths of all. Passes the uploaded ones to `onUploaded`, so that a
 * retry doesn't upload them again.
 */
export async function uploadPictures(pictures: MerchantPictures, nature: number, onUploaded: (sent: Partial<MerchantPictures>) => void) {
  async function uploadOne(name: Exclude<keyof MerchantPictures, 'photoAlbumList'>): Promise<string> {
    const file = pictures[name]
    // A licence that was picked before the nature changed is neither uploaded nor included in the
    // application.
    if (!file || (name === 'businessLicense' && nature !== STORE_NATURE.enterprise))
      return ''
    const [sent] = await uploadNew([file])
    // Comes after the upload, so that a failed one leaves the picked file untouched for the next
    // try.
    revokeFileUrls([file])
    onUploaded({ [name]: sent })
    return pathOf(sent)
  }
  // The awaits run one after another. If the third upload fails, the first two have already been
  // passed to `onUploaded`.
  const [avatarImg, cardImgFront, cardImgReverse, businessLicense] = [await uploadOne('avatarImg'), await uploadOne('cardImgFront'), await uploadOne('cardImgReverse'), await uploadOne('businessLicense')]
  // The album is uploaded in one call and reported as a whole: if that call fails, `onUploaded`
  // gets none of its pictures.
  const photoAlbumList = await uploadNew(pictures.photoAlbumList)
  revokeFileUrls(pictures.photoAlbumList)
  onUploaded({ photoAlbumList })
  return { avatarImg, cardImgFront, cardImgReverse, businessLicense, photoAlbumList: photoAlbumList.map(pathOf) }
}
