import { id, key, list, name, number, oneOfOrDefault, record, text } from '@/common/schema'

/** The type of charity projects that have no page of their own, unlike those of types 0 and 1 */
const OTHER_TYPE = -1

/** The content of a message that shares a charity project */
export const charityCard = record({ id: key, type: oneOfOrDefault([0, 1, OTHER_TYPE], OTHER_TYPE), name, title: key, coverImgPath: text })

/** The content of a message that asks a friend to help with the sender's prize wheel */
export const wheelCard = record({ recordId: id, userId: id, targetScore: number })

export const hotelCard = record({
  id: text,
  cityName: text,
  hotelID: key,
  img: text,
  hotelName: key,
  score: text,
  address: name,
  service: list(record({ name })),
})

export const idleGoodsCard = record({ id: text, coverImage: text, goodsId: key, description: text, icon: text, address: name, userName: name })

export const pointsMallCard = record({ id: text, goodsId: key, typeId: text, coverImage: text, description: text, address: name, icon: text, userName: name })
