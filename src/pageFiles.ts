import type { Component } from 'vue'
import { SAMPLES } from './frame/stack/routes'

export type LoadFile = () => Promise<{ default: Component }>

/** A page's file begins with a small letter, the parts beside it with a capital one. */
export const pageFiles: Record<string, LoadFile> = import.meta.glob<{ default: Component }>(['./pages/**/[a-z]*.vue', '!./pages/index/index.vue'])

// Builders see every shared part on a page of samples, and try a streaming server. The app that people get doesn't hold these pages.
if (import.meta.env.MODE !== 'production') {
  pageFiles[`./${SAMPLES.path}.vue`] = () => import('./samples/SamplesPage.vue')
  pageFiles['./pages/live_web/index.vue'] = () => import('./samples/liveWeb/PushPage.vue')
  pageFiles['./pages/live_web/seeLive.vue'] = () => import('./samples/liveWeb/PlayPage.vue')
}
