import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

export type PhoneSystem = 'android' | 'ios'

/** What a phone tells the app about a plug-in. A method without `rtype` returns nothing or calls back. */
interface PluginHeader {
  name: string
  methods: { name: string, rtype?: string }[]
}

const COMMON_METHODS: PluginHeader['methods'] = [
  { name: 'addListener' },
  { name: 'removeListener' },
  { name: 'removeAllListeners', rtype: 'promise' },
  { name: 'checkPermissions', rtype: 'promise' },
  { name: 'requestPermissions', rtype: 'promise' },
]

const CORE_SOURCES = {
  android: 'node_modules/@capacitor/android/capacitor/src/main/java/com/getcapacitor/plugin',
  ios: 'node_modules/@capacitor/ios/Capacitor/Capacitor/Plugins',
}

const SOURCE_FILE = /\.(?:java|kt|swift|m)$/

const readSources = (folder: string): string[] => readdirSync(folder, { recursive: true, encoding: 'utf8' })
  .filter(name => SOURCE_FILE.test(name) && !/(?:^|\/)(?:test|Tests|androidTest)\//.test(name))
  .map(name => readFileSync(join(folder, name), 'utf8'))

/** Java and Kotlin mark each method that the app can call with an annotation, which may name how it returns. */
function readAndroidPlugin(source: string): PluginHeader | undefined {
  const plugin = /@CapacitorPlugin(?:\((?<options>[\s\S]*?)\))?\s*(?:public )?class (?<className>\w+)/.exec(source)
  if (!plugin)
    return undefined
  const { options = '', className } = plugin.groups!
  const methods = [...source.matchAll(/@PluginMethod(?:\(([^)]*)\))?\s[^(]*?(?:void|fun) (\w+)/g)]
    .map(([, method = '', name]) => ({ name, rtype: /RETURN_(\w+)/.exec(method)?.[1].toLowerCase() ?? 'promise' }))
  return { name: /name = "(\w+)"/.exec(options)?.[1] ?? className, methods }
}

/** Swift lists the methods by name or by selector, Objective-C in macros. */
function readIosPlugin(source: string): PluginHeader | undefined {
  const name = /jsName = "(\w+)"|CAP_PLUGIN\(\w+, "(\w+)"/.exec(source)?.slice(1).find(Boolean)
  const methods = [...source.matchAll(/(?:\(name: "|init\(#selector\(|CAP_PLUGIN_METHOD\()(\w+)"?(?:, (?:returnType: )?CAPPluginReturn(\w+))?/g)]
    .map(([, method, returned = 'Promise']) => ({ name: method, rtype: returned.toLowerCase() }))
  return name ? { name, methods } : undefined
}

/**
 * Reads the methods of all installed plug-ins from their native sources, so that calls of methods that a plug-in lacks
 * fail as they do on phones.
 */
export function readPluginHeaders(system: PhoneSystem): PluginHeader[] {
  const { dependencies } = JSON.parse(readFileSync('package.json', 'utf8')) as { dependencies: object }
  const pluginSources = Object.keys(dependencies).flatMap((name) => {
    const { capacitor } = JSON.parse(readFileSync(`node_modules/${name}/package.json`, 'utf8'))
    const folder = capacitor?.[system]?.src
    return folder ? readSources(`node_modules/${name}/${folder}`).join('\n') : []
  })
  const read = system === 'ios' ? readIosPlugin : readAndroidPlugin
  return [...readSources(CORE_SOURCES[system]), ...pluginSources].map(read).filter(header => header !== undefined).map(({ name, methods }) => ({
    name,
    methods: [...COMMON_METHODS, ...methods.map(({ name, rtype }) => rtype === 'none' ? { name } : { name, rtype })],
  }))
}
