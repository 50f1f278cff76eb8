import { longText } from '@/common/schema'
import { applicationDetail, SELLER_APPLICATION_STATUS, sellerApplication, shopUser } from '@/wire/shop'
import { FIRST_APPLICATION_KEPT } from '../writes/pendingWrites'
import { shop } from './client'

export interface ApplicationForm {
  shopTitle: string
  /** 1: an individual without a business licence, the only supported type */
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
/** The reason for a refusal is in the `message` of the response. */
export const myApply = () => shop({ url: '/api/merchant/merchant/myApply', reads: sellerApplication, mayBeEmpty: true })
export const enableLiveSelling = () => shop({ url: '/api/merchant/merchant/enableLiveSelling', method: 'post', data: { fansNumber: 100 } })
/** The shop's record of the signed-in user */
export const userDetail = () => shop({ url: '/api/user/user/detail', reads: shopUser })
export const merchantApply = (data: ApplicationForm) => shop({ url: '/api/merchant/merchant/apply', method: 'post', data, isDone: async () => (await myApply()).data?.status === SELLER_APPLICATION_STATUS.waiting, makes: { what: 'seller application', firstVersionKept: FIRST_APPLICATION_KEPT } })
export const applyDetail = (id: number) => shop({ url: '/api/merchant/merchant/applyDetail', params: { id }, reads: applicationDetail })
