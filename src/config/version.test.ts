import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { siteinfo } from './siteinfo'

/** The files that contain the version, each in its own format */
const VERSION_FILES = {
  'package.json': /"version": "(?<name>[\d.]+)"/g,
  'android/app/build.gradle': /versionCode (?<code>\d+)|versionName "(?<name>[\d.]+)"/g,
  'ios/App/App.xcodeproj/project.pbxproj': /CURRENT_PROJECT_VERSION = (?<code>\d+);|MARKETING_VERSION = (?<name>[\d.]+);/g,
}

it.each(Object.entries(VERSION_FILES))('has the same version in %s', (file, pattern) => {
  const versions = [...readFileSync(file, 'utf8').matchAll(pattern)].map(({ groups }) => groups!)
  const { versionCode, versionName } = siteinfo
  expect(versions).not.toEqual([])
  expect(versions.map(({ code, name }) => code ?? name)).toEqual(versions.map(({ code }) => code ? String(versionCode) : versionName))
})
