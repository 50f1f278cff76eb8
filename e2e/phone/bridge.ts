import type { BrowserContext } from '@playwright/test'
import type { PhoneSystem } from './pluginHeaders'
import { readFileSync } from 'node:fs'
import { APP_ORIGIN } from './appFiles'
import { readPluginHeaders } from './pluginHeaders'

/** The simulated methods of plug-ins, by the plug-ins' names */
export type Plugins = Record<string, Record<string, (options: any) => unknown>>

/** An error that a plug-in reports, with its code if it has one */
export class PluginError extends Error {
  constructor(message: string, readonly code?: string) {
    super(message)
  }
}

interface Call {
  pluginId: string
  methodName: string
  callbackId: string
  options: any
}

interface PluginEvent {
  plugin: string
  name: string
  data?: object
}

const BRIDGE_SCRIPTS = {
  android: 'node_modules/@capacitor/android/capacitor/src/main/assets/native-bridge.js',
  ios: 'node_modules/@capacitor/ios/Capacitor/Capacitor/assets/native-bridge.js',
}

/** Each system has its own object that passes calls from the page to the phone. */
const MESSAGE_HANDLERS = {
  android: `window.androidBridge = { postMessage: json => callPhone(JSON.parse(json)) }`,
  ios: `window.webkit = { messageHandlers: { bridge: { postMessage: callPhone } } }`,
}

const createPageScript = (system: PhoneSystem) => `if (location.origin === '${APP_ORIGIN}' && window === window.top) {
  const callPhone = async (call) => {
    const result = await window.simulatedPhone(call)
    if (result)
      window.Capacitor.fromNative(result)
  }
  window.simulatedPhone('page started')
  ${MESSAGE_HANDLERS[system]}
  window.WEBVIEW_SERVER_URL = '${APP_ORIGIN}'
  window.Capacitor = { DEBUG: false, isLoggingEnabled: false, Plugins: {} }
  ${readFileSync(BRIDGE_SCRIPTS[system], 'utf8')}
  window.Capacitor.PluginHeaders = ${JSON.stringify(readPluginHeaders(system))}
}`

/**
 * Connects the pages of a browser to simulated plug-ins, through the same script as on phones. Returns the function
 * that sends a plug-in's event to the page. With `retained`, an event without a listener waits for the first one.
 */
export async function connectPlugins(context: BrowserContext, system: PhoneSystem, plugins: Plugins) {
  const listeners = new Map<string, Pick<PluginEvent, 'plugin' | 'name'>>()
  let retainedEvents: PluginEvent[] = []

  async function sendEvent(event: PluginEvent, retained = false): Promise<void> {
    const page = context.pages().at(0)
    const callbackIds = [...listeners].filter(([, { plugin, name }]) => plugin === event.plugin && name === event.name).map(([id]) => id)
    if (retained && !(page && callbackIds.length))
      retainedEvents.push(event)
    for (const callbackId of callbackIds) {
      const result = { callbackId, pluginId: event.plugin, methodName: 'addListener', success: true, save: true, data: event.data }
      await page?.evaluate(result => (window as any).Capacitor.fromNative(result), result)
    }
  }

  function addListener({ pluginId, callbackId, options }: Call): void {
    listeners.set(callbackId, { plugin: pluginId, name: options.eventName })
    const waiting = retainedEvents
    retainedEvents = []
    waiting.forEach(event => sendEvent(event, true))
  }

  async function runMethod({ pluginId, methodName, callbackId, options }: Call) {
    const result = { pluginId, methodName, callbackId }
    const method = plugins[pluginId]?.[methodName]
    // The app may catch this error, so it's logged here.
    if (!method)
      console.error(`The simulated phone has no answer to ${pluginId}.${methodName}`)
    try {
      return { ...result, success: true, data: await method(options) }
    }
    catch (error) {
      const { message, code } = error as PluginError
      return { ...result, success: false, error: { message, code } }
    }
  }

  await context.exposeBinding('simulatedPhone', (_, call: Call | 'page started') => {
    // A reloaded page has no listeners yet.
    if (call === 'page started')
      return listeners.clear()
    if (call.methodName === 'addListener')
      return addListener(call)
    if (call.methodName === 'removeListener')
      return void listeners.delete(call.options.callbackId)
    return runMethod(call)
  })
  await context.addInitScript({ content: createPageScript(system) })
  return sendEvent
}
