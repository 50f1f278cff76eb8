import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { keepFirstScreen } from '@/data/chats/firstScreen'
import App from './App.vue'
import { followAccount } from './data/account'
import { startEngine } from './db/drivers/engineWorker'
import { initDb, terminate } from './db/session'
import { findPage } from './findPage'
import { pictureSeen, repeatTap } from './frame/firstPicture'
import { endStart, recoverMissingParts } from './frame/reload'
import { pageInAddress } from './frame/stack/addressBar'
import { loadPage, providePages } from './frame/stack/loadPage'
import { ENTRY_PAGE, findRoute, WELCOME_PAGE } from './frame/stack/routes'
import { openFirst } from './frame/stack/stack'
import { fetchPartsLater } from './platform/parts'
import { keepForGood, openStorage } from './platform/storage'
import { isOpenToAll } from './session/guard'
import { services } from './session/services'
import { knowStores } from './store/reset'
import { useUser } from './store/user'
import 'vant/es/style/base.css'
import './theme.css'

providePages(findPage)

services.openStore = async ({ id }) => {
  await initDb(id)
  keepForGood().catch(error => console.debug('storage', error))
}
services.closeStore = terminate

/** The first page doesn't wait for the channel. */
async function channel() {
  const [join] = await Promise.all([import('./messaging/join'), import('./features/join')])
  endStart()
  return join
}
services.connect = () => void channel().then(({ connect }) => connect())
// A channel that couldn't be loaded keeps nobody signed in.
services.disconnect = async () => (await channel().catch(() => undefined))?.disconnect()
services.catchUp = async () => (await channel()).catchUp()

async function start() {
  recoverMissingParts()
  // Whatever works beside it holds the first picture up.
  await pictureSeen()
  startEngine()
  await openStorage()
  const app = createApp(App)
  app.use(createPinia().use(knowStores))
  // Opening the database takes the longest: it begins before the first page is drawn.
  const { user } = useUser()
  if (user)
    initDb(user.id).catch(() => {})
  keepFirstScreen()
  await loadPage(findRoute(ENTRY_PAGE)!)
  const address = pageInAddress()
  openFirst(user || isOpenToAll(address) ? address : '', user ? ENTRY_PAGE : WELCOME_PAGE)
  app.mount('#app')
  setTimeout(repeatTap)
  followAccount()
  fetchPartsLater()
}

start()
