/*
 * Turns a shared item's message into the data for its card, including what a tap on it does. The
 * format number selects a reader, which checks the parsed JSON against the schema for that format
 * and maps its fields to the common shape. A format without a reader or content that doesn't fit
 * gives undefined. Content above 100,000 characters is turned down before it is parsed.
 */
import type { MessageRow } from '@/data/types'
import { readJson } from '@/common/json'
import { read } from '@/common/read'
import { jump_url } from '@/frame/navigation'
import { get_miniProgram, MINI_PROGRAMS } from '@/frame/outside/miniProgram'
import { get_page_url } from '@/frame/stack/address'
import { whenBound } from '@/session/bound'
import { charityCard, hotelCard, idleGoodsCard, pointsMallCard, wheelCard } from '@/wire/cards'
import { FORMAT } from '@/wire/formats'

/** Something of the brand's services that was shared, as a card shows it */
export interface SharedThing {
  /** Stands above the picture */
  head?: string
  title: string
  text?: string
  picture: string
  /** Who shares it: a face beside the name */
  person?: string
  /**
   * Built together with the card but run only on a tap, so reading a message opens nothing.
   */
  open: () => unknown
}

/**
 * Indexed by the card's `type`, so the order of the entries matters: 0 leads to the first page, 1
 * to the second.
 */
const CHARITY_PAGES: readonly (string | undefined)[] = ['/pages/index/revitalization_details', '/pages/index/details']

/**
 * The type promises a reader for every number, but there are only five, so the lookup must allow
 * for a missing one.
 */
const READERS: Record<number, (content: unknown) => SharedThing | undefined> = {
  [FORMAT.charity](content) {
    const card = read(charityCard, content)
    // Any `type` other than 0 or 1 gives undefined here: the card is still shown, but a tap opens
    // no page.
    const page = card && CHARITY_PAGES[card.type]
    return card && {
      head: card.name,
      title: card.title,
      picture: card.coverImgPath,
      open: whenBound(() => page && get_miniProgram(MINI_PROGRAMS.charity, get_page_url(page, { id: card.id }))),
    }
  },
  [FORMAT.wheel](content) {
    const card = read(wheelCard, content)
    // A score of 50 shows as "50工分"; a score of 0 or none leaves the text empty.
    return card && {
      head: '工分大转盘',
      title: '差一点就拿工分了，帮帮忙',
      text: card.targetScore ? `${card.targetScore}工分` : '',
      picture: '/static/turntable/turntable_icon.svg',
      open: whenBound(() => jump_url('/pages/turntable/index', { recordId: card.recordId, userId: card.userId })),
    }
  },
  [FORMAT.hotel](content) {
    const card = read(hotelCard, content)
    return card && {
      title: card.hotelName,
      text: card.address,
      picture: card.img,
      // Opens directly, as second-hand goods do; the other three kinds go through `whenBound`.
      open: () => get_miniProgram(MINI_PROGRAMS.hotel, get_page_url('/pages/index/hotelDetail', { cityName: card.cityName, hotelID: card.hotelID, type: 1 })),
    }
  },
  [FORMAT.idleGoods](content) {
    const card = read(idleGoodsCard, content)
    return card && {
      title: card.description,
      text: card.userName,
      person: card.icon,
      picture: card.coverImage,
      open: () => get_miniProgram(MINI_PROGRAMS.idleGoods, get_page_url('/pages/index/indexDetail', { goodsId: card.goodsId, type: 1 })),
    }
  },
  [FORMAT.pointsGoods](content) {
    const card = read(pointsMallCard, content)
    return card && {
      title: card.description,
      text: card.userName,
      person: card.icon,
      picture: card.coverImage,
      open: whenBound(() => get_miniProgram(MINI_PROGRAMS.pointsMall, get_page_url('/pages/gongfen_mall/product_detail', { productId: card.goodsId, type: 1, typeId: card.typeId }))),
    }
  },
}

/** Nothing for what names nothing that could be opened */
export const sharedThing = ({ format, content }: Pick<MessageRow, 'format' | 'content'>): SharedThing | undefined =>
  content.length > 100_000 ? undefined : READERS[format]?.(readJson(content))
