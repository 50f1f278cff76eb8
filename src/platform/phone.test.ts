import type { CalendarEvent } from './calendar'
import { beforeEach, describe, expect, it, vi } from 'vitest'

/**
 * Tests the app against fake plug-ins that behave like those on real phones. Each start loads the app's modules again,
 * while the phone's state stays.
 */
type Shell = 'android' | 'ios'

function startApp(shell: Shell, plugins: Record<string, object>): void {
  vi.resetModules()
  vi.doMock('./platform', () => ({ platform: shell, isNativeApp: true }))
  for (const [name, plugin] of Object.entries(plugins))
    vi.doMock(name, () => plugin)
}

beforeEach(() => {
  for (const played of ['./downloads', './fileCache', './storage'])
    vi.doUnmock(played)
  vi.stubGlobal('sessionStorage', storageOfPage())
  vi.spyOn(console, 'debug').mockImplementation(() => {})
})

function storageOfPage() {
  const kept = new Map<string, string>()
  return { getItem: (key: string) => kept.get(key) ?? null, setItem: (key: string, text: string) => kept.set(key, text) }
}

describe('calendar', () => {
  const MINUTE = 60_000
  const at = Date.UTC(2027, 0, 4, 12)
  const show = (start: number, title = '开播提醒'): CalendarEvent => ({ title, description: '', start, end: start })

  /** A fake calendar, which counts reminders from the start of the event. Android accepts only whole milliseconds. */
  function calendarOf(shell: Shell, { result = 'granted' } = {}) {
    const events = new Map<string, { start?: number, remindedAt: number }>()
    const whole = (time: number) => shell === 'ios' || Number.isInteger(time) ? time : undefined
    return {
      events,
      CalendarPermissionScope: { READ_CALENDAR: 'readCalendar' },
      CapacitorCalendar: {
        checkPermission: async () => ({ result }),
        async createEvent({ title, startDate, alerts: [alert] }: { title: string, startDate: number, alerts: number[] }) {
          if (!title)
            throw new Error('Title must be provided.')
          const id = String(events.size + 1)
          events.set(id, { start: whole(startDate), remindedAt: startDate + alert * MINUTE })
          return { id }
        },
        async deleteEvent({ id }: { id: string }) {
          if (!events.delete(id))
            throw new Error('Failed to delete.')
        },
      },
    }
  }

  it.each(['android', 'ios'] as const)('%s adds all events with a reminder or none', async (shell) => {
    const phone = calendarOf(shell)
    startApp(shell, { '@ebarooni/capacitor-calendar': phone })
    const { addCalendarEvents, deleteCalendarEvents } = await import('./calendar')
    const ids = await addCalendarEvents([show(at), show(at + 0.5)])
    expect([...phone.events.values()][0]).toEqual({ start: at, remindedAt: at - 15 * MINUTE })
    expect([...phone.events.values()].every(({ start }) => start)).toBe(true)
    await deleteCalendarEvents([...ids, 'gone already'])
    await expect(addCalendarEvents([show(at), show(at, '')])).rejects.toThrow()
    expect(phone.events.size).toBe(0)
  })

  it('adds nothing without permission', async () => {
    const phone = calendarOf('ios', { result: 'denied' })
    startApp('ios', { '@ebarooni/capacitor-calendar': phone })
    const { addCalendarEvents } = await import('./calendar')
    await expect(addCalendarEvents([show(at)])).rejects.toThrow()
    expect(phone.events.size).toBe(0)
  })
})

describe('storage of an iPhone', () => {
  const AFTER_FIRST_UNLOCK = 3

  /**
   * An iPhone's secure storage remains when the app is uninstalled. While the phone is locked, it returns nothing for
   * protected keys, without an error.
   */
  function iPhone() {
    const preferences = new Map<string, string>()
    const sealed = new Map<string, { value: string, access: number }>()
    let locked = false
    let access = 0
    return {
      lock: () => locked = true,
      reinstall: () => preferences.clear(),
      plugins: {
        '@capacitor/preferences': { Preferences: {
          keys: async () => ({ keys: [...preferences.keys()] }),
          get: async ({ key }: { key: string }) => ({ value: preferences.get(key) ?? null }),
          set: async ({ key, value }: { key: string, value: string }) => void preferences.set(key, value),
          remove: async ({ key }: { key: string }) => void preferences.delete(key),
        } },
        '@aparajita/capacitor-secure-storage': {
          KeychainAccess: { whenUnlocked: 0, whenUnlockedThisDeviceOnly: 1, afterFirstUnlock: 2, afterFirstUnlockThisDeviceOnly: AFTER_FIRST_UNLOCK },
          SecureStorage: {
            setDefaultKeychainAccess: async (now: number) => void (access = now),
            getItem: async (key: string) => {
              const item = sealed.get(key)
              return item && (!locked || item.access >= 2) ? item.value : null
            },
            setItem: async (key: string, value: string) => void sealed.set(key, { value, access }),
            removeItem: async (key: string) => void sealed.delete(key),
            clear: async () => sealed.clear(),
          },
        },
      },
    }
  }

  async function open(phone: ReturnType<typeof iPhone>) {
    startApp('ios', phone.plugins)
    const storage = await import('./storage')
    await storage.loadStoredValues()
    return storage
  }

  it('keeps the token when restarted on a locked phone, but not for a new installation', async () => {
    const phone = iPhone()
    const first = await open(phone)
    first.setStoredValue('accessToken', 'secret')
    first.setStoredValue('userAll', 'secret')
    first.setStoredValue('page_font_size', 'large')
    await vi.waitFor(async () => expect((await phone.plugins['@capacitor/preferences'].Preferences.keys()).keys).toContain('page_font_size'))
    expect((await phone.plugins['@capacitor/preferences'].Preferences.keys()).keys).not.toContain('userAll')
    phone.lock()
    const again = await open(phone)
    expect([again.getStoredValue('accessToken'), again.getStoredValue('page_font_size')]).toEqual(['secret', 'large'])
    expect(again.listStoredKeys().sort()).toEqual(['accessToken', 'page_font_size', 'userAll'])
    phone.reinstall()
    expect((await open(phone)).listStoredKeys()).toEqual([])
  })
})

describe('album', () => {
  /** The album plug-in saves only real files with an extension; without one, it can crash the app. */
  function albumOf(shell: Shell) {
    const files = new Set<string>()
    const saved: string[] = []
    const folders: string[] = []
    const save = async ({ path, albumIdentifier }: { path: string, albumIdentifier?: string }) => {
      if (!files.has(path) || !/\.\w+$/.test(path))
        throw new Error(`the app has crashed over ${path}`)
      if (shell === 'android' && !folders.includes(albumIdentifier ?? ''))
        throw new Error('Album identifier required')
      saved.push(path)
    }
    const plugins = {
      '@capacitor-community/media': { Media: {
        async getAlbums() {
          if (shell === 'ios')
            throw new Error('Access to photos not allowed by user')
          return { albums: folders.map(identifier => ({ name: identifier.split('/').at(-1), identifier })) }
        },
        createAlbum: async ({ name }: { name: string }) => void folders.push(`/media/${name}`),
        savePhoto: save,
        saveVideo: save,
      } },
      './downloads': { downloadToFileCache: async (name: string, address: string) => {
        if (address.includes('gone'))
          throw new Error('404')
        files.add(`file:///data/${name}`)
      } },
      './fileCache': { getFileCache: async () => ({
        pathOf: async (name: string) => `file:///data/${name}`,
        remove: async (name: string) => void files.delete(`file:///data/${name}`),
      }) },
    }
    return { files, saved, plugins }
  }

  it.each(['android', 'ios'] as const)('%s saves pictures from any source with limited photo access', async (shell) => {
    const phone = albumOf(shell)
    startApp(shell, phone.plugins)
    const { savePicture, saveVideo } = await import('./album')
    await savePicture('blob:https://localhost/5b1c', '5b1c')
    await savePicture('data:image/png;base64,AAAA', '1.png')
    await saveVideo('https://mivora.example/file/chat-space/film', 'film')
    expect(phone.saved.map(path => path.split('.').at(-1))).toEqual(['jpg', 'png', 'mp4'])
    await expect(saveVideo('https://mivora.example/gone.mp4', 'gone.mp4')).rejects.toThrow()
    expect(phone.files.size).toBe(0)
  })
})

describe('links', () => {
  /**
   * The link that started the app is delivered to the first listener. On Android, `getLaunchUrl` always returns it, also
   * after a reload and other links.
   */
  function launchedBy(url: string) {
    let untold: string | undefined = url
    let heard: ((event: { url: string }) => void) | undefined
    return {
      open: (next: string) => heard!({ url: next }),
      App: {
        async addListener(event: string, listener: (event: { url: string }) => void) {
          if (event !== 'appUrlOpen')
            return
          heard = listener
          if (untold)
            listener({ url: untold })
          untold = undefined
        },
        getLaunchUrl: async () => ({ url }),
      },
    }
  }

  it('opens each link once, even after a reload', async () => {
    const phone = launchedBy('kvtim://{"t":0,"i":2}')
    const opened: string[] = []
    const start = async () => {
      startApp('android', { '@capacitor/app': phone })
      const { listenToSystemEvents } = await import('./appLifecycle')
      await listenToSystemEvents({ front() {}, hidden() {}, backKey() {}, link: text => opened.push(text) })
    }
    await start()
    await start()
    expect(opened).toHaveLength(1)
    phone.open('kvtim://{"t":3,"i":8}')
    phone.open('kvtim://{"t":3,"i":8}')
    await start()
    expect(opened).toHaveLength(3)
  })
})

describe('icon of an iPhone', () => {
  /**
   * On iPhones, setting the badge asks for a permission that covers only badges, after which banners and sounds can't
   * be requested. Clearing notifications also clears the badge.
   */
  function iPhone(display: 'prompt' | 'granted') {
    const phone = { asked: 0, number: 0 }
    return { phone, plugins: {
      '@capawesome/capacitor-badge': { Badge: { async set({ count }: { count: number }) {
        phone.asked += display === 'prompt' ? 1 : 0
        phone.number = count
      } } },
      '@capacitor/local-notifications': { LocalNotifications: {
        checkPermissions: async () => ({ display }),
        removeAllDeliveredNotifications: async () => void (phone.number = 0),
      } },
    } }
  }

  it('asks for no permission and keeps the badge when the app comes to the front', async () => {
    const unasked = iPhone('prompt')
    startApp('ios', unasked.plugins)
    await (await import('./badge')).setIconBadge(3)
    expect(unasked.phone).toEqual({ asked: 0, number: 0 })

    const { phone, plugins } = iPhone('granted')
    startApp('ios', plugins)
    await (await import('./badge')).setIconBadge(3)
    await (await import('./notifications')).clearNotifications()
    expect(phone.number).toBe(3)
  })
})

describe('position', () => {
  const refusal = (code: string) => Object.assign(new Error('refused'), { code })
  const found = { coords: { latitude: 30, longitude: 120 } }
  const checkPermissions = async () => ({ location: 'granted', coarseLocation: 'granted' })

  it.each([
    { phone: 'without Google\'s services', code: 'OS-PLUG-GLOC-0015', finds: true },
    { phone: 'whose services never answer', code: 'OS-PLUG-GLOC-0010', finds: true },
    { phone: 'whose owner has refused', code: 'OS-PLUG-GLOC-0003', finds: false },
  ])('an Android phone $phone', async ({ code, finds }) => {
    vi.stubGlobal('navigator', { geolocation: { getCurrentPosition: (tell: (position: object) => void) => tell(found) } })
    startApp('android', { '@capacitor/geolocation': { Geolocation: { checkPermissions, getCurrentPosition: async () => {
      throw refusal(code)
    } } } })
    const position = (await import('./position')).getDevicePosition()
    if (finds)
      expect((await position).latitude).toBeCloseTo(30, 1)
    else
      await expect(position).rejects.toThrow('refused')
  })

  it.each([
    { allowed: 'the approximate position', location: 'prompt-with-rationale', coarseLocation: 'granted', isPrecise: false },
    { allowed: 'the precise position', location: 'granted', coarseLocation: 'granted', isPrecise: true },
    { allowed: 'nothing yet', location: 'prompt', coarseLocation: 'prompt', isPrecise: true },
  ])('requests no more than users allow: $allowed', async ({ isPrecise, ...permissions }) => {
    const getCurrentPosition = vi.fn(async () => found)
    startApp('android', { '@capacitor/geolocation': { Geolocation: { checkPermissions: async () => permissions, getCurrentPosition } } })
    await (await import('./position')).getDevicePosition()
    expect(getCurrentPosition).toHaveBeenCalledWith(expect.objectContaining({ enableHighAccuracy: isPrecise }))
  })

  it('an iPhone that searches for 10 s', async () => {
    startApp('ios', { '@capacitor/geolocation': { Geolocation: { checkPermissions, async getCurrentPosition({ timeout }: { timeout: number }) {
      if (timeout <= 10_000)
        throw refusal('OS-PLUG-GLOC-0010')
      return found
    } } } })
    expect((await (await import('./position')).getDevicePosition()).latitude).toBeCloseTo(30, 1)
  })
})

describe('calls on Android', () => {
  /** Android kills an app that removes its foreground notification too early. */
  it('continues in the background until the last one ends', async () => {
    vi.useFakeTimers()
    let startedAt: number | undefined
    const titles: string[] = []
    startApp('android', { '@capawesome-team/capacitor-android-foreground-service': { ForegroundService: {
      async createNotificationChannel() {
        throw new Error('not available')
      },
      async startForegroundService({ title }: { title: string }) {
        startedAt = Date.now()
        titles.push(title)
      },
      async stopForegroundService() {
        expect(Date.now() - startedAt!).toBeGreaterThan(1000)
        startedAt = undefined
      },
    } } })
    const { keepRunningInBackground } = await import('./background')
    const [endFirst, endSecond] = [keepRunningInBackground(), keepRunningInBackground()]
    await vi.advanceTimersByTimeAsync(100)
    endFirst()
    endFirst()
    await vi.advanceTimersByTimeAsync(5000)
    expect([titles, startedAt]).toEqual([['正在通话'], expect.any(Number)])
    endSecond()
    await vi.advanceTimersByTimeAsync(5000)
    expect(startedAt).toBeUndefined()
    keepRunningInBackground('live')()
    await vi.advanceTimersByTimeAsync(5000)
    expect([titles.length, startedAt]).toEqual([1, undefined])
    const endLive = keepRunningInBackground('live')
    await vi.advanceTimersByTimeAsync(5000)
    expect(titles[1]).toBe('直播中')
    endLive()
    vi.useRealTimers()
  })
})

describe('microphone', () => {
  /** Phones ask for the microphone at most twice, and web views can't query the answer. */
  function phoneOf(answers: ('yes' | 'no')[]) {
    const phone = { asked: 0, granted: false }
    const getUserMedia = async () => {
      if (!phone.granted) {
        phone.granted = answers[phone.asked++] === 'yes'
        if (!phone.granted)
          throw new DOMException('Permission denied', 'NotAllowedError')
      }
      return { getTracks: () => [] }
    }
    vi.stubGlobal('navigator', { permissions: { query: async () => ({ state: 'prompt' }) }, mediaDevices: { getUserMedia } })
    const kept = new Map<string, unknown>()
    vi.doMock('./storage', () => ({ getStoredValue: (key: string) => kept.get(key), setStoredValue: (key: string, value: unknown) => kept.set(key, value), removeStoredValue: (key: string) => kept.delete(key) }))
    return phone
  }

  it('counts as allowed after opening, until an attempt is refused', async () => {
    const phone = phoneOf(['yes', 'no', 'no'])
    startApp('android', {})
    const { getPermissionState, openMicrophoneOrCamera, requestPermission } = await import('./permissions')
    expect([await getPermissionState('microphone'), await requestPermission('microphone'), await getPermissionState('microphone')]).toEqual(['ask', 'granted', 'granted'])
    // The user revokes the microphone permission in the system's settings.
    phone.granted = false
    await expect(openMicrophoneOrCamera({ audio: true })).rejects.toThrow()
    expect([await getPermissionState('microphone'), await requestPermission('microphone')]).toEqual(['ask', 'refused'])
  })

  it('counts as allowed while another app uses it', async () => {
    phoneOf([])
    startApp('android', {})
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('Could not start audio source', 'NotReadableError'))
    const { requestPermission } = await import('./permissions')
    expect([await requestPermission('microphone'), await requestPermission('microphone')]).toEqual(['granted', 'granted'])
  })

  it('can be requested again after one refusal, but not after two', async () => {
    phoneOf(['no', 'no'])
    startApp('ios', {})
    const { requestPermission } = await import('./permissions')
    expect([await requestPermission('microphone'), await requestPermission('microphone')]).toEqual(['refused', 'blocked'])
  })
})

describe('an iPhone', () => {
  it('rings with a notification, excludes downloads from backups and opens the app\'s settings', async () => {
    const seen: unknown[] = []
    startApp('ios', {
      '@capacitor/local-notifications': { LocalNotifications: { schedule: async ({ notifications: [{ sound }] }: { notifications: { sound?: string }[] }) => seen.push(sound ? 'heard' : 'silent') } },
      '@capacitor/filesystem': {
        Directory: { Data: 'DATA', LibraryNoCloud: 'LIBRARY_NO_CLOUD' },
        Filesystem: { mkdir: async () => {}, appendFile: async ({ directory }: { directory: string }) => seen.push(directory === 'LIBRARY_NO_CLOUD' ? 'stays here' : 'in the backup') },
      },
      'capacitor-native-settings': {
        AndroidSettings: {},
        IOSSettings: { App: 'app', LocationServices: 'locationServices' },
        // On iPhones, apps can open only their own page in the system's settings.
        NativeSettings: { open: async ({ optionIOS }: { optionIOS: string }) => seen.push(optionIOS === 'app' ? 'settings' : 'nothing') },
      },
    })
    vi.stubGlobal('FileReader', class {
      result = 'data:,'
      onload = () => {}
      readAsDataURL() {
        this.onload()
      }
    })
    await (await import('./notifications')).showNotification({ title: '安娜', text: '你好', payload: { type: '0', id: 2 } })
    await (await (await import('./fileCache')).getFileCache()).append('film', 0, new Blob(['a']))
    await (await import('./systemSettings')).openLocationSettings()
    expect(seen).toEqual(['heard', 'stays here', 'settings'])
  })
})

it('reports a change of the network only when connections may have been lost', async () => {
  let report = (_: { connected: boolean, connectionType: string }) => {}
  startApp('android', {
    '@capacitor/network': { Network: {
      getStatus: async () => ({ connected: true, connectionType: 'wifi' }),
      addListener: (_: string, listener: typeof report) => report = listener,
    } },
  })
  const { onNetworkChange } = await import('./network')
  const reported: boolean[] = []
  await onNetworkChange(online => reported.push(online))
  for (const [connected, connectionType] of [[true, 'wifi'], [true, 'cellular'], [true, 'cellular'], [false, 'none'], [true, 'cellular']] as const)
    report({ connected, connectionType })
  expect(reported).toEqual([true, false, true])
})
