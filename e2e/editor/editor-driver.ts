/** Drives the map editor in a real browser by gestures on places of its canvas. */
import type { Page } from 'playwright-core'
import type { Point } from '../../course/geometry/point'
import { openTestPage } from '../test-page'

/** Serves the editor's page alone and opens it. */
export async function openEditorPage(root: string, browserArgs: readonly string[] = []) {
  const opened = await openTestPage(root, 'e2e/editor/editor-page.tsx', browserArgs)
  await opened.page.waitForFunction(() => window.editor)
  return opened
}

type Button = 'left' | 'right'
export type Listen = Parameters<Window['editor']['show']>[1]

export class TestEditor {
  constructor(readonly page: Page) {}

  /** Gives the editor new inputs, as its host does. */
  async show(inputs: Parameters<Window['editor']['show']>[0], listenTo?: Listen) {
    await this.page.evaluate(([next, names]) => window.editor.show(next, names), [
      inputs,
      listenTo,
    ] as const)
    return this
  }

  private async moveTo(at: Point) {
    const [x, y] = await this.page.evaluate(point => window.editor.onScreen(point), at)
    await this.page.mouse.move(x, y)
  }

  async press(at: Point, button: Button = 'left') {
    await this.moveTo(at)
    await this.page.mouse.down({ button })
    return this
  }

  /** Each place gets a frame of its own, as under a hand. */
  async move(...places: Point[]) {
    for (const at of places) {
      await this.moveTo(at)
      await this.frame()
    }
    return this
  }

  async release(button: Button = 'left') {
    await this.page.mouse.up({ button })
    await this.frame()
    return this
  }

  async drag(from: Point, to: Point, button?: Button) {
    await this.press(from, button)
    await this.move([(from[0] + to[0]) / 2, (from[1] + to[1]) / 2], to)
    return this.release(button)
  }

  async click(at: Point, options: { clickCount?: number } = {}) {
    await this.moveTo(at)
    const [x, y] = await this.page.evaluate(point => window.editor.onScreen(point), at)
    await this.page.mouse.click(x, y, options)
    await this.frame()
    return this
  }

  /** Holds a key down during the gestures. */
  async holding(key: string, gestures: () => Promise<unknown>) {
    await this.page.keyboard.down(key)
    await gestures()
    await this.page.keyboard.up(key)
    return this
  }

  async type(...keys: string[]) {
    for (const key of keys) await this.page.keyboard.press(key)
    await this.frame()
    return this
  }

  undo = () => this.type('Control+z')

  private frame() {
    return this.page.evaluate(
      () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))),
    )
  }

  state() {
    return this.page.evaluate(() => {
      const { history, lockedFeatureIds, sharedFeatures, ...state } = window.editor.state()
      return state
    })
  }

  async shape(id: string) {
    return (await this.state()).features.find(shape => shape.id === id)
  }

  /** Where the shape's first point is, in whole metres. */
  async place(id: string): Promise<Point | undefined> {
    const first = (await this.shape(id))?.points[0]
    return first && [Math.round(first[0]), Math.round(first[1])]
  }

  async selection() {
    return (await this.state()).selection
  }

  reports<Name extends string>(name: Name) {
    return this.page.evaluate(key => window.editor.reports()[key] ?? [], name)
  }

  /** What the host heard of edits, by the ids of the shapes. */
  async edits() {
    type Edits = Record<'changed' | 'added', { id: string }[]> & { removed: string[] }
    return ((await this.reports('onFeaturesEdited')) as Edits[]).map(edits => ({
      changed: edits.changed.map(({ id }) => id),
      added: edits.added.map(({ id }) => id),
      removed: edits.removed,
    }))
  }
}
