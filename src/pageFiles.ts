import type { Component } from 'vue'
import { SAMPLES_ROUTE } from './frame/stack/routes'

export type LoadFile = () => Promise<{ default: Component }>

/**
 * Functions that load the pages, by file. Only pages' files start with a small letter; components start with a capital
 * one.
 */
export const pageFiles: Record<string, LoadFile> = import.meta.glob<{ default: Component }>(['./pages/**/[a-z]*.vue', '!./pages/index/index.vue'])

// Sample pages for developers, excluded from production builds
if (import.meta.env.MODE !== 'production') {
  pageFiles[`./${SAMPLES_ROUTE.path}.vue`] = () => import('./samples/SamplesPage.vue')
  pageFiles['./pages/live_web/index.vue'] = () => import('./samples/liveWeb/PushPage.vue')
  pageFiles['./pages/live_web/seeLive.vue'] = () => import('./samples/liveWeb/PlayPage.vue')
}
