import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { restoreAndPersistChatList } from '@/data/chats/chatListPersistence'
import App from './App.vue'
import { syncStoresWithDatabase } from './data/syncStores'
import { initDb, terminate } from './db/currentDatabase'
import { preloadDatabaseWorker } from './db/drivers/databaseWorker'
import { disableAutoReloadLater, reloadWhenScriptsMissing } from './frame/reloadApp'
import { repeatEarlyTap, waitUntilSplashPainted } from './frame/splash'
import { readPageUrlFromHash } from './frame/stack/browserHistory'
import { loadPageComponent, setPageLoader } from './frame/stack/pageComponents'
import { ENTRY_PAGE, findRoute, WELCOME_PAGE } from './frame/stack/routes'
import { openInitialPages } from './frame/stack/stack'
import { importPageFile } from './importPageFile'
import { preloadPartsLater } from './platform/preloadParts'
import { loadStoredValues, requestPersistentStorage } from './platform/storage'
import { isPublicRoute } from './session/guard'
import { sessionServices } from './session/services'
import { trackStores } from './store/resetStores'
import { useUser } from './store/user'
import 'vant/es/style/base.css'
import './theme.css'

setPageLoader(importPageFile)

sessionServices.openStore = async ({ id }) => {
  await initDb(id)
  requestPersistentStorage().catch(error => console.debug('storage', error))
}
sessionServices.closeStore = terminate

/** Loads the messaging in the background, so that the first page appears earlier. */
async function loadMessaging() {
  const [setup] = await Promise.all([import('./messaging/setup'), import('./features/setup')])
  disableAutoReloadLater()
  return setup
}
let messagingStart = Promise.resolve()
sessionServices.connect = () => void (messagingStart = loadMessaging().then(({ startMessaging }) => startMessaging()))
// Signing out works even if the messaging scripts couldn't be loaded.
sessionServices.disconnect = async () => (await loadMessaging().catch(() => undefined))?.stopMessaging()
// Until the messaging has started, it rejects requests as those of a session that has ended.
sessionServices.catchUp = () => messagingStart.then(loadMessaging).then(({ catchUp }) => catchUp())

async function start() {
  reloadWhenScriptsMissing()
  // Waits until the snapshot of the first screen is displayed, because any other work would delay it.
  await waitUntilSplashPainted()
  preloadDatabaseWorker()
  await loadStoredValues()
  const app = createApp(App)
  app.use(createPinia().use(trackStores))
  // Opens the database before the app is mounted, because that takes longest.
  const { user } = useUser()
  if (user)
    initDb(user.id).catch(() => {})
  restoreAndPersistChatList()
  await loadPageComponent(findRoute(ENTRY_PAGE)!)
  const address = readPageUrlFromHash()
  openInitialPages(user || isPublicRoute(address) ? address : '', user ? ENTRY_PAGE : WELCOME_PAGE)
  app.mount('#app')
  setTimeout(repeatEarlyTap)
  syncStoresWithDatabase()
  preloadPartsLater()
}

start()
