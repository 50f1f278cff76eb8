/*
 * Manages a buyer's delivery addresses and keeps at most one of them the default. Creating and
 * updating store the address first, with the flag as requested, and then call `setDefault` to
 * clear the flag on the others. Having no default is allowed.
 */
import type { Routes, SignedInRequest } from '../../kernel'
import type { Address } from '../../world/shop/buyers'
import type { DeliveryAddress, ShopPage } from '@/wire/shop'
import { Refusal } from '../../refusal'
import { toRequestedShopPage } from '../../shop/format'
import { getOwnAddress } from '../../shop/ownRecords'
import { addresses, addressesOf } from '../../world/shop/buyers'

const MAX_ADDRESSES = 200

/**
 * Leaves out `uid`, renames `id`, and turns the stored boolean into the 1 or 0 that the app
 * expects.
 */
const toDeliveryAddress = ({ id, uid, isDefault, ...address }: Readonly<Address>): DeliveryAddress => ({ ...address, addressId: id, isDefault: isDefault ? 1 : 0 })

function readAddress({ fields }: SignedInRequest) {
  const mobile = fields.line('mobile', '').trim()
  // Checks only the length after trimming, not that the characters are digits. A missing number is
  // an empty string and is refused too.
  if (mobile.length !== 11)
    throw new Refusal('请填写正确的手机号码')
  return {
    consignee: fields.requiredLine('consignee', '请填写收件人'),
    mobile,
    province: fields.requiredLine('province', '请选择地区'),
    city: fields.line('city', ''),
    district: fields.line('district', ''),
    address: fields.requiredLine('address', '请填详细地址'),
    isDefault: fields.number('isDefault', 0) === 1,
  }
}

/** Makes one delivery address the default, and no other of the user. */
function setDefault(uid: number, chosen: number): void {
  for (const { id, isDefault } of addressesOf(uid)) {
    // Writes only the records whose flag is wrong. With addresses 3 (default), 5 and 8 and 8
    // chosen, 3 is cleared, 5 is left alone and 8 is set.
    if (isDefault !== (id === chosen))
      addresses.change(id, { isDefault: id === chosen })
  }
}

export function deliveryAddressesRoutes(route: Routes) {
  route.get('/api/user/address/list', (request): ShopPage<DeliveryAddress> => toRequestedShopPage(addressesOf(request.actor.id).sort((one, other) => one.id - other.id), request, toDeliveryAddress))
  route.get('/api/user/address/detail', (request): DeliveryAddress => toDeliveryAddress(getOwnAddress(request, request.fields.number('id'))))
  route.once.post('/api/user/address/create', (request) => {
    const { id: uid } = request.actor
    if (addressesOf(uid).length >= MAX_ADDRESSES)
      throw new Refusal(`最多保存${MAX_ADDRESSES}个收货地址`)
    // `readAddress` runs before `add`, so invalid input throws without storing anything.
    const { id, isDefault } = addresses.add({ uid, ...readAddress(request) })
    request.created = id
    // If the new address isn't the default, the existing default stays as it is.
    if (isDefault)
      setDefault(uid, id)
  }, addresses)
  route.post('/api/user/address/update', (request) => {
    const { id, uid } = getOwnAddress(request, request.fields.number('addressId'))
    // `change` returns the updated record, so this tests the new flag. Clearing the flag on the
    // current default picks no replacement.
    if (addresses.change(id, readAddress(request)).isDefault)
      setDefault(uid, id)
  })
  route.post('/api/user/address/del', ({ actor, fields }) => {
    const id = fields.number('id')
    // Deleting an address again succeeds, because the first response may have been lost.
    if (addresses.get(id)?.uid === actor.id)
      addresses.remove(id)
  })
  route.post('/api/user/address/changeDefault', (request) => {
    // Resolving the address for this user first matters: `setDefault` with an id that isn't among
    // the user's addresses would clear every flag and set none.
    const { id, uid } = getOwnAddress(request, request.fields.number('addressId'))
    setDefault(uid, id)
  })
}
