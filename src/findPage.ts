import type { Component } from 'vue'
import { fileOf } from '@/frame/fileOf'
import { SAMPLES } from '@/frame/routes'
import FirstPage from './pages/index/index.vue'

type Load = () => Promise<{ default: Component }>

/** A page's file begins with a small letter, the parts beside it with a capital one. */
const files: Record<string, Load> = import.meta.glob<{ default: Component }>(['./pages/**/[a-z]*.vue', '!./pages/index/index.vue'])

// Nearly every start shows this one: it comes with the script, and stands in the first frame.
files['./pages/index/index.vue'] = async () => ({ default: FirstPage })

// Builders see every shared part on a page of samples, and try a streaming server. The app that people get doesn't hold these pages.
if (import.meta.env.MODE !== 'production') {
  files[`./${SAMPLES.path}.vue`] = () => import('./samples/SamplesPage.vue')
  files['./pages/live_web/index.vue'] = () => import('./samples/liveWeb/PushPage.vue')
  files['./pages/live_web/seeLive.vue'] = () => import('./samples/liveWeb/PlayPage.vue')
}

/** A route whose page isn't built opens a plain one with its title. */
export function findPage(path: string): ReturnType<Load> {
  const load = files[`./${fileOf(path)}`] ?? (() => import('./pages/PlainPage.vue'))
  return load()
}
