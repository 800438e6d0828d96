import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import { isSnap } from './is-snap.mjs'
import linuxBrowsers from './linux-browsers.json'

function fixedPlaces(environment: Record<string, string | undefined>): string[] {
  if (process.platform === 'darwin') {
    return [
      '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
      '/Applications/Chromium.app/Contents/MacOS/Chromium',
      '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
    ]
  }
  if (process.platform !== 'win32') return []
  const roots = [
    environment.PROGRAMFILES,
    environment['PROGRAMFILES(X86)'],
    environment.LOCALAPPDATA,
  ]
  return roots
    .filter(root => root !== undefined)
    .flatMap(root => [
      join(root, 'Google', 'Chrome', 'Application', 'chrome.exe'),
      join(root, 'Chromium', 'Application', 'chrome.exe'),
      join(root, 'Microsoft', 'Edge', 'Application', 'msedge.exe'),
    ])
}

/** The installed browser that draws the window; `TESKGOLF_BROWSER` names another one. */
export function findBrowser(environment = process.env): string {
  const onPath = (environment.PATH ?? '')
    .split(delimiter)
    .filter(Boolean)
    .flatMap(folder => linuxBrowsers.map(name => join(folder, name)))
  const places = environment.TESKGOLF_BROWSER
    ? [environment.TESKGOLF_BROWSER]
    : [...fixedPlaces(environment), ...(process.platform === 'linux' ? onPath : [])]
  const installed = places.filter(path => {
    try {
      accessSync(path, constants.X_OK)
      return true
    } catch {
      return false
    }
  })
  const found = installed.find(path => !isSnap(path)) ?? installed[0]
  if (!found) {
    throw new Error(
      'The launcher needs Chromium, Google Chrome or Microsoft Edge for its window, and none is installed.',
    )
  }
  return found
}
