import { longText } from '@/common/read'
import { APPLICATION, applicationDetail, sellerApplication, shopUser } from '@/wire/shop'
import { FIRST_APPLICATION_STANDS } from '../writes/pendingWrites'
import { shop } from './client'

export interface ApplicationForm {
  shopTitle: string
  /** 1: a person without a licence, the only kind */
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
/** The envelope's `message` says why an application was refused. */
export const myApply = () => shop({ url: '/api/merchant/merchant/myApply', reads: sellerApplication, mayBeEmpty: true })
export const enableLiveSelling = () => shop({ url: '/api/merchant/merchant/enableLiveSelling', method: 'post', data: { fansNumber: 100 } })
/** The signed-in user, as the shop knows them */
export const userDetail = () => shop({ url: '/api/user/user/detail', reads: shopUser })
export const merchantApply = (data: ApplicationForm) => shop({ url: '/api/merchant/merchant/apply', method: 'post', data, isDone: async () => (await myApply()).data?.status === APPLICATION.waiting, makes: { what: 'seller application', firstStands: FIRST_APPLICATION_STANDS } })
export const applyDetail = (id: number) => shop({ url: '/api/merchant/merchant/applyDetail', params: { id }, reads: applicationDetail })
