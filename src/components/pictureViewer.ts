import type PhotoSwipe from 'photoswipe'
import type { SlideData } from 'photoswipe'
import { topPage } from '@/frame/stack'

type Size = Pick<SlideData, 'width' | 'height'>

/** A picture that doesn't load shows its place all the same. */
const UNKNOWN: Size = { width: 800, height: 800 }

function measure(url: string): Promise<Size> {
  return new Promise((resolve) => {
    const picture = new Image()
    picture.onload = () => resolve({ width: picture.naturalWidth || UNKNOWN.width, height: picture.naturalHeight || UNKNOWN.height })
    picture.onerror = () => resolve(UNKNOWN)
    picture.src = url
  })
}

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

/** Shows pictures full-screen: swipe, pinch and double tap; the back key, a tap and a pull close them. */
export async function previewImage(urls: string[], current = 0): Promise<void> {
  const page = topPage()
  const frame = document.querySelector<HTMLElement>('#app > .phone')!
  const [{ default: Viewer }, size] = await Promise.all([import('photoswipe'), measure(urls[current]), import('photoswipe/style.css')])
  if (!page || topPage() !== page)
    return

  const viewer = new Viewer({
    dataSource: urls.map((src, index) => ({ src, alt: `图片${index + 1}`, ...index === current && size })),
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

  const back = () => {
    viewer.close()
    return false
  }
  const leave = () => viewer.destroy()
  page.backHandlers.push(back)
  page.hooks.unload.add(leave)
  viewer.on('destroy', () => {
    page.backHandlers.splice(page.backHandlers.indexOf(back), 1)
    page.hooks.unload.delete(leave)
  })
  viewer.init()
}
