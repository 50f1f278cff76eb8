import type PhotoSwipe from 'photoswipe'
import type { SlideData } from 'photoswipe'
import { topPage } from '@/frame/stack'
import { readPictureSize } from '@/platform/pictureSize'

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

/** Shows pictures full-screen: swipe, pinch and double tap; the back key, a tap and a pull close them. */
export async function previewPictures(pictures: ViewedPicture[], current = 0): Promise<void> {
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

  const viewer = new Viewer({
    dataSource: pictures.map((picture, index) => Object.assign(picture, { alt: `图片${index + 1}` })),
    index: current,
    appendToEl: frame,
    getViewportSizeFn: () => ({ x: frame.clientWidth, y: frame.clientHeight }),
    showHideAnimationType: 'fade',
    bgOpacity: 1,
    loop: false,
    tapAction: 'close',
    arrowPrev: false,
    arrowNext: false,
    zoom: false,
    closeTitle: '关闭',
    errorMsg: '图片没有加载出来',
  })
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
}

export const previewImage = (urls: string[], current = 0): Promise<void> => previewPictures(urls.map(src => ({ src })), current)
