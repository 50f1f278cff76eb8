import type { Call, Routes } from '../../kernel'
import type { Address } from '../../world/shop/buyers'
import type { DeliveryAddress, ShopPage } from '@/wire/shop'
import { Refusal } from '../../refusal'
import { pageOf } from '../../shop/answers'
import { ownAddressOf } from '../../shop/own'
import { addresses, addressesOf } from '../../world/shop/buyers'

const MOST = 200

const written = ({ id, uid, isDefault, ...address }: Readonly<Address>): DeliveryAddress => ({ ...address, addressId: id, isDefault: isDefault ? 1 : 0 })

function read({ fields }: Call) {
  const mobile = fields.line('mobile', '').trim()
  if (mobile.length !== 11)
    throw new Refusal('请填写正确的手机号码')
  return {
    consignee: fields.filled('consignee', '请填写收件人'),
    mobile,
    province: fields.filled('province', '请选择地区'),
    city: fields.line('city', ''),
    district: fields.line('district', ''),
    address: fields.filled('address', '请填详细地址'),
    isDefault: fields.number('isDefault', 0) === 1,
  }
}

/** One at a time is the default. */
function settle(uid: number, chosen: number): void {
  for (const { id, isDefault } of addressesOf(uid)) {
    if (isDefault !== (id === chosen))
      addresses.change(id, { isDefault: id === chosen })
  }
}

export function deliveryAddresses(route: Routes) {
  route.get('/api/user/address/list', (call): ShopPage<DeliveryAddress> => pageOf(addressesOf(call.actor.id).sort((one, other) => one.id - other.id), call, written))
  route.get('/api/user/address/detail', (call): DeliveryAddress => written(ownAddressOf(call, call.fields.number('id'))))
  route.once.post('/api/user/address/create', (call) => {
    const { id: uid } = call.actor
    if (addressesOf(uid).length >= MOST)
      throw new Refusal(`最多保存${MOST}个收货地址`)
    const { id, isDefault } = addresses.add({ uid, ...read(call) })
    call.created = id
    if (isDefault)
      settle(uid, id)
  }, addresses)
  route.post('/api/user/address/update', (call) => {
    const { id, uid } = ownAddressOf(call, call.fields.number('addressId'))
    if (addresses.change(id, read(call)).isDefault)
      settle(uid, id)
  })
  route.post('/api/user/address/del', ({ actor, fields }) => {
    const id = fields.number('id')
    // What has gone already is gone.
    if (addresses.get(id)?.uid === actor.id)
      addresses.remove(id)
  })
  route.post('/api/user/address/changeDefault', (call) => {
    const { id, uid } = ownAddressOf(call, call.fields.number('addressId'))
    settle(uid, id)
  })
}
