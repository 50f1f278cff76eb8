/*
 * Lets signed-in users apply with a merchant, change it, close it and ask for its reopening. A
 * request's form is checked and turned into a fixed set of fields before it reaches the stores.
 * Saving puts the merchant into the waiting state, and nothing here can set it to joined.
 */
import type { SignedInRequest } from '../kernel'
import type { Store } from '../world/stores'
import type { MerchantApplicationForm } from '@/wire/merchants'
import { hasValidCoordinates, STORE_LIMITS, STORE_NATURE, STORE_STATE } from '@/wire/merchants'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { linkedPartnerOf } from '../world/partners'
import { STORE_TYPES, stores, storesOf } from '../world/stores'
import { createOwnPictureResolver, movePictureToPublicFolder } from './pictures'

/**
 * Accepts 00:00 to 23:59 with two-digit hours, so neither 9:30 nor 24:00 passes.
 */
const TIME_OF_DAY = /^(?:[01]\d|2[0-3]):[0-5]\d$/

function ensure(condition: unknown, message: string): asserts condition {
  if (!condition)
    throw new Refusal(message)
}

/**
 * A missing merchant and somebody else's get the same message, so the answer doesn't tell whether
 * an id exists.
 */
function getOwnStore({ actor, fields }: SignedInRequest): Readonly<Store> {
  const store = stores.get(fields.number('id'))
  if (!store || store.uid !== actor.id)
    throw new Refusal('商户不存在')
  return store
}

/**
 * Reads and checks the application form, and makes the pictures for customers public. Other fields of the request are
 * ignored, so that nobody can approve their own merchant or set its rating.
 */
function readForm({ actor, fields }: SignedInRequest, existingStore?: Readonly<Store>): MerchantApplicationForm {
  const existingPictures = existingStore ? [existingStore.avatarImg, existingStore.cardImgFront, existingStore.cardImgReverse, existingStore.businessLicense, ...existingStore.photoAlbumList] : []
  const resolvePicture = createOwnPictureResolver(actor.id, existingPictures)
  const storeNature = fields.number('storeNature') === STORE_NATURE.enterprise ? STORE_NATURE.enterprise : STORE_NATURE.person
  // Types are numbered from 1, so type 1 is the first entry. A number outside the list gives
  // `undefined`, which is refused below.
  const storeTypeName = STORE_TYPES[fields.number('storeType') - 1]
  const [openHoursStart, openHoursEnd] = [fields.text('openHoursStart'), fields.text('openHoursEnd')]
  const [lng, lat] = [fields.number('lng', Number.NaN), fields.number('lat', Number.NaN)]
  const introduce = fields.text('introduce').trim()
  const album = fields.list('photoAlbumList')
  const [[shortest, longest], [fewest, most]] = [STORE_LIMITS.introduce, STORE_LIMITS.album]
  const storeName = fields.requiredLine('storeName', '请填写商户名称')
  const storePhone = fields.requiredLine('storePhone', '请输入商户电话')

  ensure(storeName.length <= STORE_LIMITS.name, `商户名称不能超过${STORE_LIMITS.name}个字`)
  ensure(storeTypeName, '请选择商户类型')
  ensure(TIME_OF_DAY.test(openHoursStart) && TIME_OF_DAY.test(openHoursEnd), '请选择营业时间')
  ensure(/^\+?[\d-]{3,20}$/.test(storePhone), '商户电话有误')
  ensure(hasValidCoordinates({ lat, lng }), '请选择商户地址')
  ensure(introduce.length >= shortest && introduce.length <= longest, `商户介绍请输入${shortest}至${longest}个字`)
  ensure(album.length >= fewest && album.length <= most, `请选择${fewest}至${most}张商户图片`)
  // The first three pictures are taken by position and the rest form the album, so both sides must
  // keep the same order.
  const [avatarImg, cardImgFront, cardImgReverse, ...photoAlbumList] = [fields.text('avatarImg'), fields.text('cardImgFront'), fields.text('cardImgReverse'), ...album].map(resolvePicture)
  // Only the avatar and the album are moved to the public folder; card pictures and the licence
  // are not. The moves come last in the object, after the remaining fields have been read.
  return {
    storeName,
    storeNature,
    storeType: fields.number('storeType'),
    storeTypeName,
    openHoursStart,
    openHoursEnd,
    storePhone,
    pname: fields.requiredLine('pname', '请选择商户地址'),
    cityname: fields.line('cityname', ''),
    adname: fields.line('adname', ''),
    detailAddress: fields.requiredLine('detailAddress', '请输入详细地址'),
    lng,
    lat,
    introduce,
    cardImgFront,
    cardImgReverse,
    businessLicense: storeNature === STORE_NATURE.enterprise ? resolvePicture(fields.text('businessLicense')) : '',
    avatarImg: movePictureToPublicFolder(avatarImg),
    photoAlbumList: photoAlbumList.map(movePictureToPublicFolder),
  }
}

/** Saves a new merchant, or changes to one. Either way, others see the merchant only after approval. */
export function saveMerchantApplication(request: SignedInRequest): void {
  const { actor, fields } = request
  if (!linkedPartnerOf('kvt', actor.id))
    throw new Refusal('请先绑定Quorvel账号')
  // Spread after the form, so a save also clears the remark of an earlier audit.
  const awaitingApproval = { state: STORE_STATE.waiting, auditIdea: '' }
  if (!fields.has('id')) {
    // Without an id there are two outcomes: a waiting application of the same user with equal name
    // and coordinates is updated, anything else is added as new.
    const form = readForm(request)
    // An application with the same name and position is probably a retry after a lost response: updates the first one.
    const existingApplication = storesOf(actor.id).find(one =>
      one.state === STORE_STATE.waiting && one.storeName === form.storeName && one.lat === form.lat && one.lng === form.lng)
    if (existingApplication)
      stores.change(existingApplication.id, form)
    else
      stores.add({ ...form, ...awaitingApproval, uid: actor.id, createTime: now() })
    return
  }
  const existingStore = getOwnStore(request)
  // While a merchant waits for approval, it can't be changed through its id.
  if (existingStore.state === STORE_STATE.waiting)
    throw new Refusal('商户资料正在审核中，请耐心等待')
  // Even an approved merchant goes back to waiting when its data changes.
  stores.change(existingStore.id, { ...readForm(request, existingStore), ...awaitingApproval })
}

/** Closes an approved merchant, or submits a closed one for approval again. */
export function closeStoreOrRequestReopening(request: SignedInRequest): void {
  const { id, state } = getOwnStore(request)
  const newState = request.fields.number('state')
  // Just two changes are possible: joined to cancelled, and cancelled to waiting. A request for
  // joined is refused whatever the current state is.
  const isAllowed = (state === STORE_STATE.joined && newState === STORE_STATE.cancelled) || (state === STORE_STATE.cancelled && newState === STORE_STATE.waiting)
  if (!isAllowed)
    throw new Refusal('当前状态无法操作')
  // The cast holds because the check above leaves only two known states.
  stores.change(id, { state: newState as Store['state'] })
}
