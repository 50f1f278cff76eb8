import { createPinia } from 'pinia'
import { createApp } from 'vue'
import App from './App.vue'
import { pageInAddress } from './frame/addressBar'
import { openFirst } from './frame/stack'
import { openStorage } from './platform/storage'
import './theme.css'

async function start() {
  await openStorage()
  const app = createApp(App)
  app.use(createPinia())
  openFirst(pageInAddress())
  app.mount('#app')
}

start()
