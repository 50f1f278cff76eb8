import { id, key, list, name, number, oneOf, record, text } from '@/common/read'

/** Projects of the kinds 0 and 1 have a page each; there is none for others. */
const OTHER_KIND = -1

/** What the services of the brand hand to the app to be shared, and what then stands in a chat as a card. */
export const charityCard = record({ id: key, type: oneOf([0, 1, OTHER_KIND], OTHER_KIND), name, title: key, coverImgPath: text })

/** Asks a friend to help with the wheel. */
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
