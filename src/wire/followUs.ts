/** A place elsewhere where the app's makers can be followed */
export interface FollowedPlace {
  name: string
  iconImg: string
  qrImg: string
}
