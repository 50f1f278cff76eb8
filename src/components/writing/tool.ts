import type { Component } from 'vue'

/** An entry of the panel under the field */
export interface Tool {
  name: string
  icon: Component
  open: () => unknown
}
