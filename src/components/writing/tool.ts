import type { Component } from 'vue'

/** An entry of `ToolPanel`, such as sending pictures or starting a call */
export interface PanelTool {
  name: string
  icon: Component
  open: () => unknown
}
