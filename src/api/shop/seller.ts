import { longText } from '@/common/schema'
import { applicationDetail, SELLER_APPLICATION_STATUS, sellerApplication, shopUser } from '@/wire/shop'
import { FIRST_APPLICATION_KEPT } from '../writes/pendingWrites'
import { shop } from './client'

export interface SellerApplicationForm {
  shopTitle: string
  /** The kind of seller. 1: an individual without a business licence, the only one that the app supports */
  type: 1
  shopDescription: string
  shopContactMobile: string
  province: string
  city: string
  district: string
  detailAddress: string
  shopLogo: ''
  photoFrontUrl: string
  photoBackUrl: string
  businessLicensePicUrl: ''
  corporateName: ''
}

export const applyShopAgreement = () => shop({ url: '/api/merchant/merchant/applyShopAgreement', reads: longText })
/** Fetches the user's application as a seller. If it was refused, the `message` of the response says why. */
export const myApply = () => shop({ url: '/api/merchant/merchant/myApply', reads: sellerApplication, mayBeEmpty: true })
export const enableLiveSelling = () => shop({ url: '/api/merchant/merchant/enableLiveSelling', method: 'post', data: { fansNumber: 100 } })
/** Fetches the signed-in user's record from the shop server. */
export const userDetail = () => shop({ url: '/api/user/user/detail', reads: shopUser })
export const merchantApply = (data: SellerApplicationForm) => shop({ url: '/api/merchant/merchant/apply', method: 'post', data, isDone: async () => (await myApply()).data?.status === SELLER_APPLICATION_STATUS.waiting, makes: { what: 'seller application', firstVersionKept: FIRST_APPLICATION_KEPT } })
export const applyDetail = (id: number) => shop({ url: '/api/merchant/merchant/applyDetail', params: { id }, reads: applicationDetail })
