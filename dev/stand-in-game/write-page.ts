import font from '@fontsource-variable/archivo/files/archivo-latin-wdth-normal.woff2?inline'
import { escapeSvgText } from '../../course/live/svg-elements'
import { type Argument, fetchStart, type Start } from './fetched-start'
import page from './page.html?raw'

/** What is shown in place of the game's picture, beside controls for a course that is edited. */
export async function writePage(argument: Argument, controls = ''): Promise<string> {
  let fault: string | undefined
  const { player, title, drawing } = await fetchStart(argument).catch((error: Error): Start => {
    fault = `${error.message}.`
    return {}
  })
  const parts: Record<string, string> = {
    font,
    title: escapeSvgText(title ?? 'Tesk Golf'),
    words: escapeSvgText(fault ?? `${player ?? 'Nobody'} is signed in.`),
    drawing: drawing ?? '',
    controls,
  }
  return page.replace(/\{(\w+)\}/g, (_, name) => parts[name]!)
}
