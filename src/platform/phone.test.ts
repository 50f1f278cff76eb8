import type { CalendarEvent } from './calendar'
import { beforeEach, describe, expect, it, vi } from 'vitest'

/**
 * What the app asks of a phone, against plug-ins that refuse, answer and forget as the real ones do on that phone.
 * Each start of the app loads its modules anew; the phone stays.
 */
type Shell = 'android' | 'ios'

function startApp(shell: Shell, plugins: Record<string, object>): void {
  vi.resetModules()
  vi.doMock('./shell', () => ({ shell, onPhone: true }))
  for (const [name, plugin] of Object.entries(plugins))
    vi.doMock(name, () => plugin)
}

beforeEach(() => {
  for (const played of ['./files', './shelf', './storage'])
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

  /** Android reads whole numbers only and counts a reminder back from the start; iPhones count it on. */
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
          events.set(id, { start: whole(startDate), remindedAt: startDate + alert * MINUTE * (shell === 'ios' ? 1 : -1) })
          return { id }
        },
        async deleteEvent({ id }: { id: string }) {
          if (!events.delete(id))
            throw new Error('Failed to delete.')
        },
      },
    }
  }

  it.each(['android', 'ios'] as const)('%s reminds a quarter of an hour before, and keeps all events or none', async (shell) => {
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

  it('writes nothing without permission', async () => {
    const phone = calendarOf('ios', { result: 'denied' })
    startApp('ios', { '@ebarooni/capacitor-calendar': phone })
    const { addCalendarEvents } = await import('./calendar')
    await expect(addCalendarEvents([show(at)])).rejects.toThrow()
    expect(phone.events.size).toBe(0)
  })
})

describe('storage of an iPhone', () => {
  const AFTER_FIRST_UNLOCK = 3

  /** The secure store outlives the app. Locked, it answers nothing for what wants an unlocked phone, and doesn't say why. */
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
    await storage.openStorage()
    return storage
  }

  it('keeps the token through a restart of a locked phone, and gives it to no new installation', async () => {
    const phone = iPhone()
    const first = await open(phone)
    first.setStorage('accessToken', 'secret')
    first.setStorage('page_font_size', 'large')
    await vi.waitFor(async () => expect((await phone.plugins['@capacitor/preferences'].Preferences.keys()).keys).toContain('page_font_size'))
    phone.lock()
    const again = await open(phone)
    expect([again.getStorage('accessToken'), again.getStorage('page_font_size')]).toEqual(['secret', 'large'])
    expect(again.storedKeys().sort()).toEqual(['accessToken', 'page_font_size'])
    phone.reinstall()
    expect((await open(phone)).storedKeys()).toEqual([])
  })
})

describe('album', () => {
  /** Neither takes anything but files without harm: one crashes, the other loads it whole while the database waits. */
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
      './files': { fetchFile: async (name: string, address: string) => {
        if (address.includes('gone'))
          throw new Error('404')
        files.add(`file:///data/${name}`)
      } },
      './shelf': { shelf: async () => ({
        placeOf: async (name: string) => `file:///data/${name}`,
        remove: async (name: string) => void files.delete(`file:///data/${name}`),
      }) },
    }
    return { files, saved, plugins }
  }

  it.each(['android', 'ios'] as const)('%s saves what is still being sent, drawn or fetched, with access to chosen pictures only', async (shell) => {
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
  /** The link that starts the app is told to the first who listens; the plug-in goes on naming the last one for as long as the app runs. */
  function launchedBy(url: string) {
    let untold: string | undefined = url
    let last = url
    let heard: ((event: { url: string }) => void) | undefined
    return {
      open(next: string) {
        last = next
        heard!({ url: next })
      },
      App: {
        async addListener(event: string, listener: (event: { url: string }) => void) {
          if (event !== 'appUrlOpen')
            return
          heard = listener
          if (untold)
            listener({ url: untold })
          untold = undefined
        },
        getLaunchUrl: async () => ({ url: last }),
      },
    }
  }

  it('opens each link once, also when the page loads again', async () => {
    const phone = launchedBy('kvtim://{"t":0,"i":2}')
    const opened: string[] = []
    const start = async () => {
      startApp('android', { '@capacitor/app': phone })
      const { followLife } = await import('./life')
      await followLife({ front() {}, hidden() {}, backKey() {}, link: text => opened.push(text) })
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
  /** Setting the number asks for it alone, and whoever was asked once is never asked for more; clearing the tray clears the number. */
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

  it('asks for nothing by itself, and keeps the number when the app comes to the front', async () => {
    const unasked = iPhone('prompt')
    startApp('ios', unasked.plugins)
    await (await import('./badge')).setIconBadge(3)
    expect(unasked.phone).toEqual({ asked: 0, number: 0 })

    const { phone, plugins } = iPhone('granted')
    startApp('ios', plugins)
    await (await import('./badge')).setIconBadge(3)
    await (await import('./notices')).clearNotices()
    expect(phone.number).toBe(3)
  })
})

describe('position on Android', () => {
  const refusal = (code: string) => Object.assign(new Error('refused'), { code })
  const found = { coords: { latitude: 30, longitude: 120 } }

  it.each([
    { phone: 'without Google\'s services', code: 'OS-PLUG-GLOC-0015', finds: true },
    { phone: 'whose services never answer', code: 'OS-PLUG-GLOC-0010', finds: true },
    { phone: 'whose owner has refused', code: 'OS-PLUG-GLOC-0003', finds: false },
  ])('a phone $phone', async ({ code, finds }) => {
    vi.stubGlobal('navigator', { geolocation: { getCurrentPosition: (tell: (position: object) => void) => tell(found) } })
    startApp('android', { '@capacitor/geolocation': { Geolocation: { getCurrentPosition: async () => {
      throw refusal(code)
    } } } })
    const position = (await import('./position')).readPosition()
    if (finds)
      expect((await position).latitude).toBeCloseTo(30, 1)
    else
      await expect(position).rejects.toThrow('refused')
  })
})

describe('calls on Android', () => {
  /** The system ends an app whose notice is taken away before it has come up. */
  it('go on in the back until the last one ends, and never end the app', async () => {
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
    const { goOnInBack } = await import('./inBack')
    const [endFirst, endSecond] = [goOnInBack(), goOnInBack()]
    await vi.advanceTimersByTimeAsync(100)
    endFirst()
    endFirst()
    await vi.advanceTimersByTimeAsync(5000)
    expect([titles, startedAt]).toEqual([['正在通话'], expect.any(Number)])
    endSecond()
    await vi.advanceTimersByTimeAsync(5000)
    expect(startedAt).toBeUndefined()
    goOnInBack('live')()
    await vi.advanceTimersByTimeAsync(5000)
    expect([titles.length, startedAt]).toEqual([1, undefined])
    const endLive = goOnInBack('live')
    await vi.advanceTimersByTimeAsync(5000)
    expect(titles[1]).toBe('直播中')
    endLive()
    vi.useRealTimers()
  })
})

describe('microphone', () => {
  /** The system asks once or twice; what was answered, no web view tells. */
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
    vi.doMock('./storage', () => ({ getStorage: (key: string) => kept.get(key), setStorage: (key: string, value: unknown) => kept.set(key, value), removeStorage: (key: string) => kept.delete(key) }))
    return phone
  }

  it('counts as allowed once it was opened, until an opening is refused', async () => {
    const phone = phoneOf(['yes', 'no', 'no'])
    startApp('android', {})
    const { grantOf, openMedia, request } = await import('./permissions')
    expect([await grantOf('microphone'), await request('microphone'), await grantOf('microphone')]).toEqual(['ask', 'granted', 'granted'])
    // Taken back in the system's settings
    phone.granted = false
    await expect(openMedia({ audio: true })).rejects.toThrow()
    expect([await grantOf('microphone'), await request('microphone')]).toEqual(['ask', 'refused'])
  })

  it('that another app uses is allowed all the same', async () => {
    phoneOf([])
    startApp('android', {})
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('Could not start audio source', 'NotReadableError'))
    const { request } = await import('./permissions')
    expect([await request('microphone'), await request('microphone')]).toEqual(['granted', 'granted'])
  })

  it('refused once, it is asked for again; refused twice, only the settings help', async () => {
    phoneOf(['no', 'no'])
    startApp('ios', {})
    const { request } = await import('./permissions')
    expect([await request('microphone'), await request('microphone')]).toEqual(['refused', 'blocked'])
  })
})

describe('an iPhone', () => {
  it('rings with a notice, keeps fetched files out of backups and opens the settings that apps can reach', async () => {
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
        // The system opens its own pages to nobody but itself.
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
    await (await import('./notices')).showNotice({ title: '安娜', text: '你好', payload: { type: '0', id: 2 } })
    await (await (await import('./shelf')).shelf()).append('film', 0, new Blob(['a']))
    await (await import('./settings')).open_location_settings()
    expect(seen).toEqual(['heard', 'stays here', 'settings'])
  })
})
