import type { Browser, Page } from '@playwright/test'
import type { Person } from '../people'
import type { PhoneSystem } from './pluginHeaders'
import { APP_ORIGIN, serveAppFiles } from './appFiles'
import { connectPlugins } from './bridge'
import { createPlugins } from './plugins'

type PermissionName = 'camera' | 'photos' | 'notifications'

/** What the plug-ins read and change. It stays when the app is closed. */
export interface PhoneState {
  system: PhoneSystem
  /** Tells this phone apart from those of other tests */
  name: string
  /** The folder of the app's files */
  folder: string
  preferences: Map<string, string>
  /** The system's secure storage */
  secrets: Map<string, string>
  /** After the first refusal, Android's state is "prompt-with-rationale", and it may ask again. */
  permissions: Record<PermissionName, 'prompt' | 'prompt-with-rationale' | 'granted' | 'denied'>
  /** The permissions that the owner refuses when asked */
  refusedPermissions: PermissionName[]
  /** The permissions that the system has asked the owner for, in their order */
  questions: PermissionName[]
  askOwner: (permission: PermissionName) => Promise<void>
  notifications: Map<number, { id: number, title: string, body: string, extra: object }>
  /** The title of the notification that keeps the app running in the background */
  backgroundNotification?: string
  /** The number on the app's icon */
  badge: number
  /**
   * The style that each plug-in has for the status bar. Both apply theirs again when the phone's configuration changes,
   * for example to dark mode.
   */
  statusBarStyles: { StatusBar?: string, SystemBars?: string }
  /** The names of the files that the app has opened in other apps */
  openedFiles: string[]
}

type AppEvent = [name: string, data?: object]
const ACTIVE: AppEvent = ['appStateChange', { isActive: true }]
const INACTIVE: AppEvent = ['appStateChange', { isActive: false }]

/** What the app is told when its user leaves it and returns, and when the system asks the user a question above it */
const APP_EVENTS: Record<PhoneSystem, Record<'leave' | 'return' | 'question' | 'answer', AppEvent[]>> = {
  android: { leave: [['pause'], INACTIVE], return: [ACTIVE, ['resume']], question: [['pause']], answer: [ACTIVE, ['resume']] },
  ios: { leave: [INACTIVE, ['pause']], return: [['resume'], ACTIVE], question: [INACTIVE], answer: [ACTIVE] },
}

const READING_TIME_MS = 500

interface PhoneOptions extends Pick<PhoneState, 'system' | 'name' | 'folder'> {
  /** The URL of the server that the app uses */
  serverUrl: string
}

export type Phone = Awaited<ReturnType<typeof createPhone>>

/** Creates a simulated phone on which the app was just installed. */
export async function createPhone(browser: Browser, { serverUrl, ...options }: PhoneOptions) {
  const context = await browser.newContext({ permissions: ['local-network-access'] })
  const phone: PhoneState = {
    ...options,
    preferences: new Map(),
    secrets: new Map(),
    permissions: { camera: 'prompt', photos: 'prompt', notifications: 'prompt' },
    refusedPermissions: [],
    questions: [],
    async askOwner(permission) {
      const before = phone.permissions[permission]
      if (before === 'granted' || before === 'denied')
        return
      phone.questions.push(permission)
      await sendAppEvents('question')
      await new Promise(resolve => setTimeout(resolve, READING_TIME_MS))
      const refusal = phone.system === 'android' && before === 'prompt' ? 'prompt-with-rationale' : 'denied'
      phone.permissions[permission] = phone.refusedPermissions.includes(permission) ? refusal : 'granted'
      await sendAppEvents('answer')
    },
    notifications: new Map(),
    badge: 0,
    statusBarStyles: {},
    openedFiles: [],
  }
  await serveAppFiles(context, serverUrl)
  const sendEvent = await connectPlugins(context, phone.system, await createPlugins(phone))
  async function sendAppEvents(moment: 'leave' | 'return' | 'question' | 'answer'): Promise<void> {
    for (const [name, data] of APP_EVENTS[phone.system][moment])
      await sendEvent({ plugin: 'App', name, data })
  }

  return Object.assign(phone, {
    /** Stores what the app stores when this person signs in. */
    signIn({ user, token }: Person): void {
      // Without this mark, the app deletes tokens, because they are from an earlier installation.
      phone.preferences.set('installed', 'yes')
      phone.preferences.set('user', JSON.stringify(user))
      phone.secrets.set('capacitor-storage_accessToken', JSON.stringify(token))
    },

    async startApp(): Promise<Page> {
      const page = await context.newPage()
      await page.goto(APP_ORIGIN)
      return page
    },

    /** Ends the app, as the system does when it needs memory. */
    closeApp: () => context.pages()[0].close(),
    leaveApp: () => sendAppEvents('leave'),
    returnToApp: () => sendAppEvents('return'),

    /** Taps a notification. If the app is closed, `startApp` must follow; the same goes for links. */
    async tapNotification(text: string): Promise<void> {
      const notification = [...phone.notifications.values()].find(({ body }) => body === text)!
      phone.notifications.delete(notification.id)
      await sendEvent({ plugin: 'LocalNotifications', name: 'localNotificationActionPerformed', data: { actionId: 'tap', notification } }, true)
    },

    openLink: (url: string) => sendEvent({ plugin: 'App', name: 'appUrlOpen', data: { url } }, true),
  })
}
