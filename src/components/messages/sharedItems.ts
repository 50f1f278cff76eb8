import type { MessageRow } from '@/data/types'
import { tryParseJson } from '@/common/json'
import { tryParseWithSchema } from '@/common/schema'
import { jump_url } from '@/frame/navigation'
import { get_miniProgram, MINI_PROGRAMS } from '@/frame/outside/miniProgram'
import { get_page_url } from '@/frame/stack/urls'
import { wrapWithQuorvelAccountCheck } from '@/session/linkedAccount'
import { charityCard, hotelCard, idleGoodsCard, pointsMallCard, wheelCard } from '@/wire/cards'
import { FORMAT } from '@/wire/formats'

/** A shared charity project, hotel or product, or the prize wheel, as displayed on its card */
export interface SharedCardView {
  /** A heading above the picture */
  heading?: string
  title: string
  text?: string
  picture: string
  /** Avatar of the person whose name is in `text` */
  avatar?: string
  open: () => unknown
}

const CHARITY_PAGES: readonly (string | undefined)[] = ['/pages/index/revitalization_details', '/pages/index/details']

const PARSERS: Record<number, (content: unknown) => SharedCardView | undefined> = {
  [FORMAT.charity](content) {
    const card = tryParseWithSchema(charityCard, content)
    const page = card && CHARITY_PAGES[card.type]
    return card && {
      heading: card.name,
      title: card.title,
      picture: card.coverImgPath,
      open: wrapWithQuorvelAccountCheck(() => page && get_miniProgram(MINI_PROGRAMS.charity, get_page_url(page, { id: card.id }))),
    }
  },
  [FORMAT.wheel](content) {
    const card = tryParseWithSchema(wheelCard, content)
    return card && {
      heading: '工分大转盘',
      title: '差一点就拿工分了，帮帮忙',
      text: card.targetScore ? `${card.targetScore}工分` : '',
      picture: '/static/turntable/turntable_icon.svg',
      open: wrapWithQuorvelAccountCheck(() => jump_url('/pages/turntable/index', { recordId: card.recordId, userId: card.userId })),
    }
  },
  [FORMAT.hotel](content) {
    const card = tryParseWithSchema(hotelCard, content)
    return card && {
      title: card.hotelName,
      text: card.address,
      picture: card.img,
      open: () => get_miniProgram(MINI_PROGRAMS.hotel, get_page_url('/pages/index/hotelDetail', { cityName: card.cityName, hotelID: card.hotelID, type: 1 })),
    }
  },
  [FORMAT.idleGoods](content) {
    const card = tryParseWithSchema(idleGoodsCard, content)
    return card && {
      title: card.description,
      text: card.userName,
      avatar: card.icon,
      picture: card.coverImage,
      open: () => get_miniProgram(MINI_PROGRAMS.idleGoods, get_page_url('/pages/index/indexDetail', { goodsId: card.goodsId, type: 1 })),
    }
  },
  [FORMAT.pointsGoods](content) {
    const card = tryParseWithSchema(pointsMallCard, content)
    return card && {
      title: card.description,
      text: card.userName,
      avatar: card.icon,
      picture: card.coverImage,
      open: wrapWithQuorvelAccountCheck(() => get_miniProgram(MINI_PROGRAMS.pointsMall, get_page_url('/pages/gongfen_mall/product_detail', { productId: card.goodsId, type: 1, typeId: card.typeId }))),
    }
  },
}

/**
 * Parses a message that shares a charity project, a hotel, a second-hand product, a product of the points mall, or the
 * prize wheel. Returns undefined for invalid content and for other formats, such as dynamics and goods of the shop.
 */
export const createSharedCardView = ({ format, content }: Pick<MessageRow, 'format' | 'content'>): SharedCardView | undefined =>
  content.length > 100_000 ? undefined : PARSERS[format]?.(tryParseJson(content))
