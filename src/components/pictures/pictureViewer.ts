import type PhotoSwipe from 'photoswipe'
import type { SlideData } from 'photoswipe'
import { topPage } from '@/frame/stack/stack'
import { readPictureSize } from '@/platform/pictureSize'
import { swallowClick } from '../longPress'

type Size = Pick<SlideData, 'width' | 'height'>

/** A picture that doesn't load shows its place all the same. */
const UNKNOWN: Size = { width: 800, height: 800 }

const measure = async (url: string): Promise<Size> => await readPictureSize(url) ?? UNKNOWN

/** Sizes come when a picture comes near: measuring a whole chat first would take long. */
function measureLate(viewer: PhotoSwipe): void {
  viewer.on('gettingData', ({ data, index }) => {
    if (data.width)
      return
    Object.assign(data, UNKNOWN)
    measure(data.src!).then((size) => {
      Object.assign(data, size)
      viewer.refreshSlideContent(index)
    })
  })
}

export interface ViewedPicture extends Size {
  src: string
  /** A small copy, shown until the picture has come */
  msrc?: string
}

const HOLD_MS = 450
/** A finger that moves further swipes. */
const STILL_PX = 10

/** Tells when one finger rests on a picture. What it answers says whether the tap that ends now was that. */
function followHolds(viewer: PhotoSwipe, held: () => void): () => boolean {
  let timer: ReturnType<typeof setTimeout> | undefined
  let from: { x: number, y: number } | undefined
  let was = false
  const letGo = () => clearTimeout(timer)
  viewer.on('pointerDown', ({ originalEvent: { clientX: x, clientY: y } }) => {
    letGo()
    // A second finger pinches.
    if (!from) {
      timer = setTimeout(() => {
        was = true
        held()
      }, HOLD_MS)
    }
    from = { x, y }
    was = false
  })
  viewer.on('pointerMove', ({ originalEvent: { clientX, clientY } }) => {
    if (from && Math.hypot(clientX - from.x, clientY - from.y) > STILL_PX)
      letGo()
  })
  viewer.on('pointerUp', () => {
    letGo()
    from = undefined
    // The finger lifts over what it has opened: that is no tap beside it.
    if (was)
      swallowClick()
  })
  viewer.on('destroy', letGo)
  return () => was
}

/** What stands in place of a picture that its author took back */
const TAKEN_BACK: SlideData = { ...UNKNOWN, html: '<p style="display: grid; height: 100%; color: #fff; place-items: center">图片已撤回</p>' }

/** Sheets and hints stand above it. */
const LAYER = '2900'

/**
 * Shows pictures full-screen: swipe, pinch and double tap; the back key, a tap and a pull close them. `held` hears on
 * which one a finger rests, and how to close them; `follow` how to take one away, as long as they are open.
 */
export async function previewPictures(
  pictures: ViewedPicture[],
  current = 0,
  held?: (src: string, close: () => void) => void,
  follow?: (takeAway: (at: number) => void) => () => void,
): Promise<void> {
  const page = topPage()
  const frame = document.querySelector<HTMLElement>('#app > .phone')!
  const first = pictures[current]
  const [{ default: Viewer }, size] = await Promise.all([
    import('photoswipe'),
    first.width ? undefined : measure(first.src),
    import('photoswipe/style.css'),
  ])
  if (!page || topPage() !== page)
    return
  Object.assign(first, size)

  const slides: SlideData[] = pictures.map((picture, index) => Object.assign(picture, { alt: `图片${index + 1}` }))
  const viewer = new Viewer({
    dataSource: slides,
    index: current,
    appendToEl: frame,
    getViewportSizeFn: () => ({ x: frame.clientWidth, y: frame.clientHeight }),
    showHideAnimationType: 'fade',
    bgOpacity: 1,
    loop: false,
    tapAction: 'close',
    trapFocus: false,
    arrowPrev: false,
    arrowNext: false,
    zoom: false,
    closeTitle: '关闭',
    errorMsg: '图片没有加载出来',
  })
  if (held) {
    const wasHold = followHolds(viewer, () => {
      const { src } = viewer.currSlide!.data
      if (src)
        held(src, () => viewer.close())
    })
    viewer.options.tapAction = () => wasHold() || viewer.close()
  }
  measureLate(viewer)
  viewer.addFilter('placeholderSrc', (none, { data }) => data.msrc || none)

  /** While it opens it doesn't listen. */
  const whenOpen = (end: () => void) => viewer.opener.isOpening ? viewer.on('openingAnimationEnd', end) : end()
  const back = () => {
    whenOpen(() => viewer.close())
    return false
  }
  const leave = () => whenOpen(() => viewer.destroy())
  page.backHandlers.push(back)
  page.hooks.unload.add(leave)
  viewer.on('destroy', () => {
    page.backHandlers.splice(page.backHandlers.indexOf(back), 1)
    page.hooks.unload.delete(leave)
  })
  viewer.init()
  const unfollow = follow?.((at) => {
    slides[at] = TAKEN_BACK
    viewer.refreshSlideContent(at)
  })
  viewer.on('destroy', () => unfollow?.())
  viewer.element!.style.setProperty('--pswp-root-z-index', LAYER)
  // The browser's own menu would end the touch.
  viewer.element!.addEventListener('contextmenu', event => held && event.preventDefault())
}

export const previewImage = (urls: string[], current = 0): Promise<void> => previewPictures(urls.map(src => ({ src })), current)
