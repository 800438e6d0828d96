/** A new map editor for every test of a file, in one page of a real browser. */
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { afterEach, beforeAll, expect } from 'vitest'
import type { EditorBodyInputs } from '../../ui/editor/editor-inputs'
import type { EditorDocument } from '../../ui/editor/editor-state'
import { canvasAssets } from '../../ui/editor/shapes.fixture'
import { type Listen, openEditorPage, TestEditor } from './editor-driver'

let page: Page
let failures: string[] = []

export function openTestEditors() {
  beforeAll(async () => {
    const opened = await openEditorPage(fileURLToPath(new URL('../..', import.meta.url)))
    page = opened.page
    page.on('pageerror', error => failures.push(error.message))
    return opened.close
  })
  afterEach(() => expect(failures).toEqual([]))
}

/** The canvas is 1000 m wide and the map 900 pixels, so a metre is a little less than a pixel. */
export async function testEditor(
  document: EditorDocument,
  inputs: EditorBodyInputs = {},
  listenTo: Listen = ['onFeaturesEdited'],
) {
  failures = []
  const editor = new TestEditor(page)
  await page.evaluate(() => window.editor.close())
  await page.mouse.move(0, 0)
  await editor.show({ assets: canvasAssets(), document, ...inputs }, listenTo)
  return editor
}
