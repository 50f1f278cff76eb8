import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { cacheFirstScreen } from '@/data/chats/firstScreen'
import App from './App.vue'
import { syncStoresWithDatabase } from './data/syncStores'
import { initDb, terminate } from './db/currentDatabase'
import { preloadEngine } from './db/drivers/engineWorker'
import { findPage } from './findPage'
import { endStartPhase, reloadWhenScriptsMissing } from './frame/reloadApp'
import { pageUrlInHash } from './frame/stack/addressBar'
import { loadPage, setPageLoader } from './frame/stack/loadPage'
import { ENTRY_PAGE, findRoute, WELCOME_PAGE } from './frame/stack/routes'
import { openInitialPages } from './frame/stack/stack'
import { repeatEarlyTap, waitForSnapshot } from './frame/startSnapshot'
import { preloadScriptsLater } from './platform/preloadScripts'
import { openStorage, requestPersistentStorage } from './platform/storage'
import { isPublicRoute } from './session/guard'
import { sessionServices } from './session/services'
import { trackStores } from './store/resetStores'
import { useUser } from './store/user'
import 'vant/es/style/base.css'
import './theme.css'

setPageLoader(findPage)

sessionServices.openStore = async ({ id }) => {
  await initDb(id)
  requestPersistentStorage().catch(error => console.debug('storage', error))
}
sessionServices.closeStore = terminate

/** Loads the messaging in the background, so that the first page appears earlier. */
async function loadMessaging() {
  const [setup] = await Promise.all([import('./messaging/setup'), import('./features/setup')])
  endStartPhase()
  return setup
}
sessionServices.connect = () => void loadMessaging().then(({ connect }) => connect())
// If the messaging couldn't be loaded, the user can still sign out.
sessionServices.disconnect = async () => (await loadMessaging().catch(() => undefined))?.disconnect()
sessionServices.catchUp = async () => (await loadMessaging()).catchUp()

async function start() {
  reloadWhenScriptsMissing()
  // Wait until the snapshot is displayed, because any other work would delay it.
  await waitForSnapshot()
  preloadEngine()
  await openStorage()
  const app = createApp(App)
  app.use(createPinia().use(trackStores))
  // Start opening the database early, because it takes longest.
  const { user } = useUser()
  if (user)
    initDb(user.id).catch(() => {})
  cacheFirstScreen()
  await loadPage(findRoute(ENTRY_PAGE)!)
  const address = pageUrlInHash()
  openInitialPages(user || isPublicRoute(address) ? address : '', user ? ENTRY_PAGE : WELCOME_PAGE)
  app.mount('#app')
  setTimeout(repeatEarlyTap)
  syncStoresWithDatabase()
  preloadScriptsLater()
}

start()
