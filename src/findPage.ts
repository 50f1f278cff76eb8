import type { Component } from 'vue'
import { SAMPLES } from '@/frame/routes'

type Load = () => Promise<{ default: Component }>

/** A page's file begins with a small letter, the parts beside it with a capital one. */
const files: Record<string, Load> = import.meta.glob<{ default: Component }>('./pages/**/[a-z]*.vue')

// Builders see every shared part on a page of samples. The app that people get doesn't hold it.
if (import.meta.env.MODE !== 'production')
  files[`./${SAMPLES.path}.vue`] = () => import('./samples/SamplesPage.vue')

/** A route whose page isn't built opens a plain one with its title. */
export function findPage(path: string): ReturnType<Load> {
  const load = files[`./${path}.vue`] ?? (() => import('./pages/PlainPage.vue'))
  return load()
}
