import type { RequestContext, Routes } from '../../kernel'
import type { Store } from '../../world/stores'
import { STORE_STATE } from '@/wire/merchants'
import { signedFileUrl } from '../../files/urls'
import { Refusal } from '../../refusal'
import { nameOf } from '../../world/people'
import { stores } from '../../world/stores'

/** Returns what the panel displays of a merchant's application, so that somebody can approve or refuse it. */
function toReviewData(context: RequestContext, store: Readonly<Store>) {
  const pictures = [store.avatarImg, store.cardImgFront, store.cardImgReverse, store.businessLicense, ...store.photoAlbumList]
  return {
    id: store.id,
    storeName: store.storeName,
    owner: nameOf(store.uid),
    about: `${store.storeTypeName} · ${store.cityname}${store.adname}${store.detailAddress} · ${store.openHoursStart}-${store.openHoursEnd} · ${store.storePhone}`,
    introduce: store.introduce,
    pictures: pictures.filter(Boolean).map(picture => signedFileUrl(context, ...picture.split('/') as [string, string])),
  }
}

export function merchantPanelRoutes({ open }: Routes) {
  open.get('/dev/merchants', context => stores.all().filter(({ state }) => state === STORE_STATE.waiting).map(store => toReviewData(context, store)))
  /** Adds `count` copies of a city's first merchant in its neighbourhood, to fill the map. */
  open.post('/dev/merchants/fill', ({ fields }) => {
    const { id, ...first } = stores.all().find(({ cityname }) => cityname === fields.text('city'))!
    for (let turn = 1; turn <= fields.number('count'); turn++) {
      const [angle, away] = [turn * 2.4, 0.002 * Math.sqrt(turn)]
      stores.add({ ...first, uid: 0, storeName: `${first.storeName}${turn}店`, lat: first.lat + away * Math.sin(angle), lng: first.lng + away * Math.cos(angle) })
    }
  })
  /** Approves a merchant's application, or refuses it if a reason is given. */
  open.post('/dev/merchants', ({ fields }) => {
    const store = stores.get(fields.number('id'))
    if (store?.state !== STORE_STATE.waiting)
      throw new Refusal('没有待审核的申请')
    const auditIdea = fields.text('auditIdea', '')
    stores.change(store.id, { state: auditIdea ? STORE_STATE.refused : STORE_STATE.joined, auditIdea })
  })
}
