/*
 * Builds the table of simulated native methods in which the bridge looks up each call by plug-in
 * and method name. What a method returns or resolves to becomes the data of a successful answer,
 * and what it throws becomes a failed one with the error's message and code. The groups work on
 * the same `PhoneState` object, so a test can read there what the app has changed, and the values
 * outlive a closed page. File contents go to a real folder on disk instead.
 */
import type { Plugins } from './bridge'
import type { PhoneState } from './phone'
import { Buffer } from 'node:buffer'
import { appendFileSync, existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { createFakeSqlitePlugin } from '../../src/db/drivers/fakeSqlitePlugin'
import { PluginError } from './bridge'

const doNothing = () => {}

/** Stores values in memory; the phone's secure storage is separate. */
function createStoragePlugins({ preferences, secrets }: PhoneState): Plugins {
  return {
    Preferences: {
      // A map gives undefined for an unknown key, which becomes an explicit null here.
      get: ({ key }) => ({ value: preferences.get(key) ?? null }),
      set: ({ key, value }) => void preferences.set(key, value),
      remove: ({ key }) => void preferences.delete(key),
      keys: () => ({ keys: [...preferences.keys()] }),
    },
    SecureStorage: {
      internalGetItem: ({ prefixedKey }) => ({ data: secrets.get(prefixedKey) ?? null }),
      internalSetItem: ({ prefixedKey, data }) => void secrets.set(prefixedKey, data),
      internalRemoveItem: ({ prefixedKey }) => ({ success: secrets.delete(prefixedKey) }),
      internalClearItemsWithPrefix: () => secrets.clear(),
    },
  }
}

/** Stores files in a folder of the test. */
function createFilePlugins({ folder, openedFiles }: PhoneState): Plugins {
  // With folder `/tmp/a`, directory `DATA` and path `x/y.txt`, this gives `/tmp/a/DATA/x/y.txt`.
  const pathOf = ({ path, directory }: { path: string, directory: string }) => join(folder, directory, path)
  // Expects a complete path, so callers with plug-in options must apply `pathOf` first.
  const describe = (file: string) => {
    if (!existsSync(file))
      throw new PluginError(`${file} does not exist.`, 'OS-PLUG-FILE-0008')
    return { name: basename(file), size: statSync(file).size, uri: pathToFileURL(file).href }
  }
  return {
    Filesystem: {
      stat: options => describe(pathOf(options)),
      mkdir(options) {
        // Needs its own check, because `mkdirSync` accepts an existing folder when `recursive` is
        // true.
        if (existsSync(pathOf(options)))
          throw new PluginError('Directory already exists.', 'OS-PLUG-FILE-0010')
        mkdirSync(pathOf(options), { recursive: options.recursive })
      },
      // Creates the file if it's missing, but not its folder.
      appendFile: options => appendFileSync(pathOf(options), Buffer.from(options.data, 'base64')),
      rename: ({ from, to, directory, toDirectory }) => renameSync(pathOf({ path: from, directory }), pathOf({ path: to, directory: toDirectory })),
      // Without `force`, a missing file throws, so the app gets a failed call.
      deleteFile: options => rmSync(pathOf(options)),
      rmdir: options => rmSync(pathOf(options), { recursive: true }),
      readdir: options => ({ files: readdirSync(pathOf(options)).map(name => describe(join(pathOf(options), name))) }),
      // Unlike `stat`, this also answers for a file that doesn't exist yet.
      getUri: options => ({ uri: pathToFileURL(pathOf(options)).href }),
    },
    FileViewer: {
      // A missing file throws in `describe`, before its name can be recorded.
      openDocumentFromLocalPath: ({ path }) => void openedFiles.push(describe(path).name),
    },
  }
}

/** Asks the phone's owner for permissions. */
function createPermissionPlugins({ system, permissions, askOwner }: PhoneState): Plugins {
  // A function rather than a constant, because `askOwner` changes the permissions between two
  // readings.
  const cameraStates = () => ({
    camera: permissions.camera,
    // On Android, the system's picture picker needs no permission.
    photos: system === 'android' ? 'granted' : permissions.photos,
  })
  return {
    Camera: {
      checkPermissions: cameraStates,
      async requestPermissions({ permissions: [name] }) {
        // On Android, `photos` counts as granted here while the stored state is still "prompt".
        // Without this check, `askOwner` would record a question and pause the app.
        if (cameraStates()[name as 'camera' | 'photos'] !== 'granted')
          await askOwner(name)
        return cameraStates()
      },
    },
  }
}

function createNotificationPlugins(phone: PhoneState): Plugins {
  // `badge` and `backgroundNotification` aren't taken out here, because assigning to a local copy
  // wouldn't change the phone.
  const { system, notifications, permissions, askOwner } = phone
  return {
    LocalNotifications: {
      checkPermissions: () => ({ display: permissions.notifications }),
      async requestPermissions() {
        await askOwner('notifications')
        // After a first refusal on Android, this reports "denied", while `checkPermissions`
        // reports "prompt-with-rationale".
        return { display: permissions.notifications === 'granted' ? 'granted' : 'denied' }
      },
      schedule({ notifications: scheduled }) {
        for (const notification of scheduled) {
          // An app in the background can't open the system's settings, so this never ends.
          if (system === 'android' && notification.isExactNotification !== false)
            return new Promise(doNothing)
          // A notification with an id already in use replaces the earlier one.
          notifications.set(notification.id, notification)
        }
        return { notifications: scheduled }
      },
      removeDeliveredNotifications: ({ notifications: removed }) => removed.forEach(({ id }: { id: number }) => notifications.delete(id)),
      removeAllDeliveredNotifications: () => notifications.clear(),
    },
    Badge: { set: ({ count }) => void (phone.badge = count) },
    ForegroundService: {
      createNotificationChannel: doNothing,
      startForegroundService: ({ title }) => void (phone.backgroundNotification = title),
      stopForegroundService: () => void (phone.backgroundNotification = undefined),
    },
  }
}

/** Answers like a phone whose screen, network and keyboard never change. */
function createDevicePlugins(phone: PhoneState): Plugins {
  const { system } = phone
  return {
    App: { getInfo: () => ({ build: '1', version: '1.0.0' }) },
    Device: {
      // Depends only on the phone's name, so the app finds the same device after a restart.
      getId: () => ({ identifier: `phone-${phone.name}` }),
      getInfo: () => ({ manufacturer: 'Mivora', model: system }),
    },
    Network: { getStatus: () => ({ connected: true, connectionType: 'wifi' }) },
    StatusBar: {
      setStyle: ({ style }) => void (phone.statusBarStyles.StatusBar = style),
      setBackgroundColor: doNothing,
      setOverlaysWebView: doNothing,
    },
    SystemBars: { setStyle: ({ bar, style }) => void (bar === 'StatusBar' && (phone.statusBarStyles.SystemBars = style)) },
    Keyboard: {
      // On iOS, the call succeeds without data.
      setScroll() {
        if (system === 'android')
          throw new PluginError('not implemented', 'UNIMPLEMENTED')
      },
    },
    Haptics: { impact: doNothing },
    Console: { log: doNothing },
  }
}

/**
 * The groups must not share a plug-in name, because a later spread replaces the earlier plug-in
 * with all its methods.
 */
export const createPlugins = async (phone: PhoneState): Promise<Plugins> => ({
  ...createStoragePlugins(phone),
  ...createFilePlugins(phone),
  ...createPermissionPlugins(phone),
  ...createNotificationPlugins(phone),
  ...createDevicePlugins(phone),
  CapacitorSQLite: await createFakeSqlitePlugin(phone.name),
})
