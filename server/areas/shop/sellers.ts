/*
 * Takes applications to open a shop, reports their state, and unlocks selling in live rooms. A
 * user may apply again after a refusal; each application is a record of its own, and the last one
 * counts. Opening the shop itself doesn't happen here: the handlers only look for it with
 * `shopsOfSeller`. Live selling requires such a shop and enough followers, and is recorded by an
 * entry in `liveSellers`.
 */
import type { ExtendedReply, Routes, SignedInRequest } from '../../kernel'
import type { StoredSellerApplication } from '../../world/shop/sellers'
import type { ApiEnvelope } from '@/wire/envelope'
import type { ApplicationDetail, SellerApplication, ShopUser } from '@/wire/shop'
import { SELLER_APPLICATION_STATUS } from '@/wire/shop'
import { now } from '../../clock'
import { avatarUrl } from '../../files/urls'
import { createReplyWithExtraFields } from '../../kernel'
import { Refusal } from '../../refusal'
import { extractUploadNamesOfUser } from '../../shop/pictures'
import { shopsOfSeller } from '../../world/shop/goods'
import { liveSellers, sellerApplications, sellerApplicationsOf } from '../../world/shop/sellers'
import { fansOf } from '../../world/userFollows'

/**
 * HTML that the route returns as it is. Periods in it, such as the 24 hours for after-sale
 * requests, are plain text and must be edited by hand if the behaviour changes.
 */
const AGREEMENT = `<p>一、服务内容</p><p>平台为您提供店铺开设、商品展示、订单与售后管理等服务。个人身份开店仅限销售自产或合法取得的商品。</p>
<p>二、商户义务</p><p>您应保证店铺信息与商品描述真实，按承诺时间发货，并在24小时内处理买家的售后申请；超时未处理的，平台将自动退款。</p>
<p>三、资料与隐私</p><p>身份证件仅用于资质审核，加密保存，除您本人与审核人员外任何人无法查看。</p>
<p>四、结算</p><p>买家确认收货后，货款进入您的账户。因退款产生的费用由责任方承担。</p>
<p>五、终止</p><p>您可以随时申请关闭店铺；违反本协议或法律法规的，平台有权暂停服务。</p>`

/**
 * Relies on the applications being in the order in which they were filed. Undefined if the user
 * has never applied.
 */
const latestApplicationOf = (uid: number) => sellerApplicationsOf(uid).at(-1)

/** Returns the state of the user's application to open a shop. If it was rejected, `message` is the reason. */
function getOwnApplication({ actor }: SignedInRequest): ExtendedReply<ApiEnvelope<SellerApplication>> {
  const latest = latestApplicationOf(actor.id)
  const shop = shopsOfSeller(actor.id).at(0)
  // An existing shop outweighs any application: a seller whose last application was refused still
  // gets `approved`. Without a shop the last application decides, and without either the state is
  // `free`.
  const status = shop ? SELLER_APPLICATION_STATUS.approved : latest?.status ?? SELLER_APPLICATION_STATUS.free
  // `latest!` holds, because `refused` can only come from an application. An `applyId` of 0 means
  // that there is none.
  return createReplyWithExtraFields<ApiEnvelope<SellerApplication>>({ applyId: latest?.id ?? 0, status, shopId: shop?.id }, { message: status === SELLER_APPLICATION_STATUS.refused ? latest!.refuseReason : '' })
}

/**
 * Compared with the number of characters, so a number with a country code or with spaces between
 * the digits is refused.
 */
const PHONE_LENGTH = 11
const MAX_DESCRIPTION_LENGTH = 500

function applyForShop({ fields, actor }: SignedInRequest): void {
  if (shopsOfSeller(actor.id).length)
    throw new Refusal('您已经开通店铺')
  // Only a waiting application blocks a new one. After a refusal the user can apply again, and the
  // refused record stays.
  if (latestApplicationOf(actor.id)?.status === SELLER_APPLICATION_STATUS.waiting)
    throw new Refusal('您的申请正在审核中')
  // Keeps the name of the upload instead of the URL that was sent. Pictures that aren't uploads of
  // this user yield undefined, and are refused below like missing ones.
  const [photoFront] = extractUploadNamesOfUser(actor.id, [fields.text('photoFrontUrl', '')])
  const [photoBack] = extractUploadNamesOfUser(actor.id, [fields.text('photoBackUrl', '')])
  if (!photoFront || !photoBack)
    throw new Refusal('请上传身份证照片')
  const telephone = fields.line('shopContactMobile', '')
  const description = fields.text('shopDescription', '')
  if (telephone.length !== PHONE_LENGTH)
    throw new Refusal('请填写正确的电话号码')
  if (!description || description.length > MAX_DESCRIPTION_LENGTH)
    throw new Refusal('请填写店铺介绍')
  // The required fields are read while the record is being built, before `add` runs, so if one is
  // missing, nothing is stored.
  sellerApplications.add({
    uid: actor.id,
    title: fields.requiredLine('shopTitle', '请填写商户名称'),
    description,
    telephone,
    province: fields.requiredLine('province', '请填写店铺地址'),
    city: fields.line('city', ''),
    district: fields.line('district', ''),
    address: fields.requiredLine('detailAddress', '请填写店铺详情'),
    photoFront,
    photoBack,
    status: SELLER_APPLICATION_STATUS.waiting,
    refuseReason: '',
    createtime: now(),
  })
}

/**
 * Picks the fields one by one, so the names of the identity photos and the reason for a refusal
 * don't get into the reply.
 */
function detailOf({ title, telephone, description, province, city, district, address }: Readonly<StoredSellerApplication>): ApplicationDetail {
  return { shopData: { shopTitle: title, customerServicePhone: telephone, description }, merchantData: { province, city, district, detailedAddress: address } }
}

const MIN_FANS = 100

export function sellerApplicationRoutes(route: Routes) {
  route.get('/api/user/user/detail', (request): ShopUser => ({ userId: request.actor.id, userName: request.actor.name, avatar: avatarUrl(request, request.actor.id) }))
  route.get('/api/merchant/merchant/applyShopAgreement', (): string => AGREEMENT)
  route.get('/api/merchant/merchant/myApply', getOwnApplication)
  route.post('/api/merchant/merchant/apply', applyForShop)
  route.get('/api/merchant/merchant/applyDetail', ({ fields, actor }): ApplicationDetail => {
    const application = sellerApplications.get(fields.number('id'))
    // Also true if there is no such application, so a foreign id and an unknown one get the same
    // answer. After this check `application` can't be undefined.
    if (application?.uid !== actor.id)
      throw new Refusal('申请不存在')
    return detailOf(application)
  })

  /**
   * Allows a seller with enough followers to sell in live rooms. Counts the followers itself, whatever number the app
   * sends.
   */
  route.post('/api/merchant/merchant/enableLiveSelling', ({ actor }) => {
    if (!shopsOfSeller(actor.id).length)
      throw new Refusal('请先开通Quorvel')
    // Checked only when selling is unlocked. `getOwnShelf` later looks for the entry in
    // `liveSellers` alone, so losing followers afterwards doesn't lock a seller out.
    if (fansOf(actor.id).length < MIN_FANS)
      throw new Refusal(`粉丝满${MIN_FANS}人后可开通`)
    // Makes a repeated request succeed without adding a second entry for the same id.
    if (!liveSellers.get(actor.id))
      liveSellers.add({ id: actor.id })
  })
}
