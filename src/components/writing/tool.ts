import type { Component } from 'vue'

/** An entry of the panel below the input field */
export interface PanelTool {
  name: string
  icon: Component
  open: () => unknown
}
