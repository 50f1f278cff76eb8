import type PhotoSwipe from 'photoswipe'
import type { SlideData } from 'photoswipe'
import { closeWithPage } from '@/frame/above/closeWithPage'
import { topPage } from '@/frame/stack/stack'
import { readPictureSize } from '@/platform/pictureSize'
import { suppressNextClick } from '../longPress'

type Size = Pick<SlideData, 'width' | 'height'>

/** Size of pictures that aren't measured yet or can't be loaded */
const DEFAULT_SIZE: Size = { width: 800, height: 800 }

const measure = async (url: string): Promise<Size> => await readPictureSize(url) ?? DEFAULT_SIZE

/** Measures pictures only when they're about to be displayed; measuring a whole chat first would take long. */
function measureOnDemand(viewer: PhotoSwipe): void {
  viewer.on('gettingData', ({ data, index }) => {
    if (data.width)
      return
    Object.assign(data, DEFAULT_SIZE)
    measure(data.src!).then((size) => {
      Object.assign(data, size)
      viewer.refreshSlideContent(index)
    })
  })
}

/**
 * Shows the top of a very long picture, such as a screenshot of a whole page, in the full width: fitted to the screen, its
 * text couldn't be read.
 */
function fitLongPicturesToWidth(viewer: PhotoSwipe): void {
  viewer.on('zoomLevelsUpdate', ({ zoomLevels: levels }) => {
    const { fit, fill, max, elementSize } = levels
    if (elementSize!.y > elementSize!.x && fill > 2 * fit)
      Object.assign(levels, { initial: fill, secondary: Math.min(2 * fill, max) })
  })
  viewer.on('initialZoomPan', ({ slide: { pan, bounds } }) => {
    pan.y = bounds.min.y
  })
}

export interface ViewedPicture extends Size {
  src: string
  /** A thumbnail, shown until the picture is loaded */
  msrc?: string
}

const LONG_PRESS_MS = 450
/** If the finger moves further than this, it's a swipe and not a long press. */
const MAX_MOVEMENT_PX = 10

/** Calls `onLongPress` on a long press. The returned function tells whether the current or last touch was one. */
function detectLongPress(viewer: PhotoSwipe, onLongPress: () => void): () => boolean {
  let timer: ReturnType<typeof setTimeout> | undefined
  let from: { x: number, y: number } | undefined
  let isLongPress = false
  const cancel = () => clearTimeout(timer)
  viewer.on('pointerDown', ({ originalEvent: { clientX: x, clientY: y } }) => {
    cancel()
    // A second finger means pinching, not a long press.
    if (!from) {
      timer = setTimeout(() => {
        isLongPress = true
        onLongPress()
      }, LONG_PRESS_MS)
    }
    from = { x, y }
    isLongPress = false
  })
  viewer.on('pointerMove', ({ originalEvent: { clientX, clientY } }) => {
    if (from && Math.hypot(clientX - from.x, clientY - from.y) > MAX_MOVEMENT_PX)
      cancel()
  })
  viewer.on('pointerUp', () => {
    cancel()
    from = undefined
    // Lifting the finger must not close the menu that has just opened.
    if (isLongPress)
      suppressNextClick()
  })
  viewer.on('destroy', cancel)
  return () => isLongPress
}

/** Shown instead of a picture whose message was recalled while the viewer is open */
const RECALLED_SLIDE: SlideData = { ...DEFAULT_SIZE, html: '<p style="display: grid; height: 100%; color: #fff; place-items: center">图片已撤回</p>' }

/**
 * Shows pictures full screen, with swiping, pinching and double tap. A tap, pulling down or the back key closes them; an
 * answered call covers them. `watchRemovals` receives a function that replaces a recalled picture by a notice, and
 * returns its clean-up.
 */
export async function openPictureViewer(
  pictures: ViewedPicture[],
  current = 0,
  onLongPress?: (src: string, close: () => void) => void,
  watchRemovals?: (removePicture: (at: number) => void) => () => void,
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
    appendToEl: page.element,
    getViewportSizeFn: () => ({ x: frame.clientWidth, y: frame.clientHeight }),
    showHideAnimationType: 'fade',
    bgOpacity: 1,
    loop: false,
    tapAction: 'close',
    trapFocus: false,
    // The app handles Escape like the back key, which may belong to a page above.
    escKey: false,
    arrowPrev: false,
    arrowNext: false,
    zoom: false,
    closeTitle: '关闭',
    errorMsg: '图片没有加载出来',
  })
  if (onLongPress) {
    const wasLongPress = detectLongPress(viewer, () => {
      const { src } = viewer.currSlide!.data
      if (src)
        onLongPress(src, () => viewer.close())
    })
    viewer.options.tapAction = () => wasLongPress() || viewer.close()
  }
  measureOnDemand(viewer)
  fitLongPicturesToWidth(viewer)
  viewer.addFilter('placeholderSrc', (none, { data }) => data.msrc || none)

  /** The viewer can't be closed during its opening animation: waits until that has ended. */
  const runWhenOpen = (end: () => void) => viewer.opener.isOpening ? viewer.on('openingAnimationEnd', end) : end()
  viewer.on('destroy', closeWithPage(page, () => runWhenOpen(() => viewer.close())))
  viewer.init()
  const stopWatching = watchRemovals?.((at) => {
    slides[at] = RECALLED_SLIDE
    viewer.refreshSlideContent(at)
  })
  viewer.on('destroy', () => stopWatching?.())
  // The browser's own menu would interrupt the long press.
  viewer.element!.addEventListener('contextmenu', event => onLongPress && event.preventDefault())
}

export const openPictureUrls = (urls: string[], current = 0): Promise<void> => openPictureViewer(urls.map(src => ({ src })), current)
