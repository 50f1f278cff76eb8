/** A message that the user saved */
export interface Favourite {
  id: number
  format: number
  content: string
  /** JSON text with `subtitle`, the name of who wrote it */
  extra: string
  createTime: number
}
