/*
 * Takes in an owner's application for a shop, later changes to it, and his requests to move it to
 * another state. The two entry points, enter and moveOn, find an existing shop through mustOwn,
 * and enter stores what readForm has picked field by field from the request. A failed check
 * throws, and the write to the stores comes last, so a refused call changes no shop record.
 */
import type { Call } from '../kernel'
import type { Store } from '../world/stores'
import type { JoiningForm } from '@/wire/merchants'
import { isOnMap, STORE_LIMITS, STORE_NATURE, STORE_STATE } from '@/wire/merchants'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { boundPartner } from '../world/partners'
import { STORE_TYPES, stores, storesOf } from '../world/stores'
import { pictureFinder, show } from './pictures'

/**
 * Needs two digits for the hour: "09:30" passes, "9:30" and "24:00" don't.
 */
const HOUR = /^(?:[01]\d|2[0-3]):[0-5]\d$/

function mustHold(holds: unknown, message: string): asserts holds {
  if (!holds)
    throw new Refusal(message)
}

function mustOwn({ actor, fields }: Call): Readonly<Store> {
  const store = stores.get(fields.number('id'))
  // A shop of somebody else gets the same answer as one that doesn't exist, so the reply doesn't
  // tell which ids are taken.
  if (!store || store.uid !== actor.id)
    throw new Refusal('商户不存在')
  return store
}

/** Whatever else comes with the form is left where it is: nobody approves his own shop, or names its score. */
function readForm({ actor, fields }: Call, earlier?: Readonly<Store>): JoiningForm {
  // The pictures that the shop has already, so that an owner who changes only some text can send
  // them back.
  const known = earlier ? [earlier.avatarImg, earlier.cardImgFront, earlier.cardImgReverse, earlier.businessLicense, ...earlier.photoAlbumList] : []
  const picture = pictureFinder(actor.id, known)
  const storeNature = fields.number('storeNature') === STORE_NATURE.enterprise ? STORE_NATURE.enterprise : STORE_NATURE.person
  // Types count from 1, so 1 reads index 0. A 0 reads index -1, which gives undefined and is
  // refused below.
  const storeTypeName = STORE_TYPES[fields.number('storeType') - 1]
  const [openHoursStart, openHoursEnd] = [fields.text('openHoursStart'), fields.text('openHoursEnd')]
  const [lng, lat] = [fields.number('lng', Number.NaN), fields.number('lat', Number.NaN)]
  const introduce = fields.text('introduce').trim()
  const album = fields.list('photoAlbumList')
  const [[shortest, longest], [fewest, most]] = [STORE_LIMITS.introduce, STORE_LIMITS.album]
  const storeName = fields.filled('storeName', '请填写商户名称')
  const storePhone = fields.filled('storePhone', '请输入商户电话')

  mustHold(storeName.length <= STORE_LIMITS.name, `商户名称不能超过${STORE_LIMITS.name}个字`)
  mustHold(storeTypeName, '请选择商户类型')
  mustHold(HOUR.test(openHoursStart) && HOUR.test(openHoursEnd), '请选择营业时间')
  mustHold(/^\+?[\d-]{3,20}$/.test(storePhone), '商户电话有误')
  mustHold(isOnMap({ lat, lng }), '请选择商户地址')
  mustHold(introduce.length >= shortest && introduce.length <= longest, `商户介绍请输入${shortest}至${longest}个字`)
  mustHold(album.length >= fewest && album.length <= most, `请选择${fewest}至${most}张商户图片`)
  // The order of this list matters: the first three results are taken off by position, and the
  // rest is the album as sent.
  const [avatarImg, cardImgFront, cardImgReverse, ...photoAlbumList] = [fields.text('avatarImg'), fields.text('cardImgFront'), fields.text('cardImgReverse'), ...album].map(picture)
  return {
    storeName,
    storeNature,
    storeType: fields.number('storeType'),
    storeTypeName,
    openHoursStart,
    openHoursEnd,
    storePhone,
    pname: fields.filled('pname', '请选择商户地址'),
    cityname: fields.line('cityname', ''),
    adname: fields.line('adname', ''),
    detailAddress: fields.filled('detailAddress', '请输入详细地址'),
    lng,
    lat,
    introduce,
    cardImgFront,
    cardImgReverse,
    businessLicense: storeNature === STORE_NATURE.enterprise ? picture(fields.text('businessLicense')) : '',
    avatarImg: show(avatarImg),
    photoAlbumList: photoAlbumList.map(show),
  }
}

/** A new application, or a change of an own one. Either waits for the desk, and meanwhile nobody else sees the shop. */
export function enter(call: Call): void {
  const { actor, fields } = call
  if (!boundPartner('kvt', actor.id))
    throw new Refusal('请先绑定Quorvel账号')
  // Spread after the form in both writes below. The empty auditIdea also clears the reason of an
  // earlier refusal.
  const waits = { state: STORE_STATE.waiting, auditIdea: '' }
  if (!fields.has('id')) {
    const form = readForm(call)
    // Whoever heard no answer may have changed a word before he sent it again: it is the same shop.
    const sent = storesOf(actor.id).find(one =>
      one.state === STORE_STATE.waiting && one.storeName === form.storeName && one.lat === form.lat && one.lng === form.lng)
    // Writes the form alone, so the shop keeps its id and createTime, and it is waiting already.
    if (sent)
      stores.change(sent.id, form)
    else
      stores.add({ ...form, ...waits, uid: actor.id, createTime: now() })
    return
  }
  const earlier = mustOwn(call)
  if (earlier.state === STORE_STATE.waiting)
    throw new Refusal('商户资料正在审核中，请耐心等待')
  stores.change(earlier.id, { ...readForm(call, earlier), ...waits })
}

/** Its owner takes a joined shop out, and asks for it to come back. Approving isn't his. */
export function moveOn(call: Call): void {
  const { id, state } = mustOwn(call)
  const wanted = call.fields.number('state')
  // A waiting shop matches neither pair, so asking twice to come back is refused the second time.
  const may = (state === STORE_STATE.joined && wanted === STORE_STATE.cancelled) || (state === STORE_STATE.cancelled && wanted === STORE_STATE.waiting)
  if (!may)
    throw new Refusal('当前状态无法操作')
  stores.change(id, { state: wanted as Store['state'] })
}
