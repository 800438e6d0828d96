// @vitest-environment happy-dom
import { act, useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../frame/test-app'
import { useUnsavedGuard } from '../frame/unsaved-changes'
import { AssetImportDialog } from './asset-import-dialog'
import type { ConvertOptions, ConvertResult, ModelFile } from './convert/convert-types'
import type { ImportSource } from './import-source'

type Conversion = {
  files: ModelFile[]
  options: ConvertOptions
  finish(result: ConvertResult): void
}

const { conversions, uploads } = vi.hoisted(() => ({
  conversions: [] as Conversion[],
  uploads: [] as { name: string; converted: ConvertResult; signal: AbortSignal }[],
}))

vi.mock('./convert/convert-model', () => ({
  convertModel: (files: ModelFile[], options: ConvertOptions) =>
    new Promise(finish => conversions.push({ files, options, finish })),
}))
vi.mock('./upload-converted-asset', () => ({
  uploadConvertedAsset: async (upload: (typeof uploads)[number]) => {
    uploads.push(upload)
    return { id: 'a', name: upload.name, outcome: 'created' }
  },
}))
vi.mock('./asset-preview', () => ({ default: () => null }))

beforeEach(() => {
  conversions.length = 0
  uploads.length = 0
})

const pick = (...names: string[]): ImportSource => ({
  name: names[0]!,
  files: names.map(name => ({ name, bytes: new Uint8Array() })),
})

const result: ConvertResult = {
  glb: new Uint8Array(),
  previewGlb: new Uint8Array(),
  sourceFormat: 'fbx',
  surfaceType: 'wood',
  materials: [
    {
      name: 'Leaves',
      blendMode: 'masked',
      twoSided: true,
      shadingModel: 'twoSidedFoliage',
      ownSurface: false,
      surfaceType: 'none',
    },
  ],
  summary: {
    lodTriangles: [2000, 1200, 720],
    size: { x: 12.4, y: 0.64, z: 3 },
    textureCount: 1,
    textureBytes: 2048,
    bytes: 4096,
  },
  notes: ['It stands still.'],
}

const page: { guard?: ReturnType<typeof useUnsavedGuard> } = {}

/** As the page holds it: other files can be picked while it is open. */
function Import({ picks }: { picks: ImportSource[] }) {
  const [pick, setPick] = useState(0)
  page.guard = useUnsavedGuard()
  return (
    <>
      <button type="button" onClick={() => setPick(pick + 1)}>
        Pick again
      </button>
      <AssetImportDialog source={picks[pick]!} onClose={() => {}} />
    </>
  )
}

async function openImport(...picks: ImportSource[]) {
  const screen = await openAt('/', <Import picks={picks} />, { accounts: [testAccount('ann')] })
  const press = (name: string) => screen.click(screen.button(name))
  return {
    ...screen,
    press,
    wouldLose: () => page.guard!.wouldLose('/app/play'),
    /** Converts with the present choices, and says with which. */
    async convert(name = 'Convert') {
      await press(name)
      const { options, finish } = conversions.at(-1)!
      await act(async () => finish(result))
      return options
    },
    async choose(label: string, option: string) {
      const input = screen.find(`input[aria-label="${label}"]`)
      await screen.focus(input)
      await screen.press('ArrowDown')
      await screen.type(input, option)
      await screen.press('Enter')
    },
    isDisabled: (label: string) =>
      (screen.find(`input[aria-label="${label}"]`) as HTMLInputElement).disabled,
    offers: () =>
      ['Convert again', 'Upload to My Assets', 'In your library'].filter(name =>
        [...document.querySelectorAll('button')].some(button => button.textContent === name),
      ),
  }
}

const assetSurface = 'What the ball plays it as'

test('a result can be uploaded only while it is what the choices ask for', async () => {
  const dialog = await openImport(pick('chair.fbx', 'chair.png'))
  expect(dialog.wouldLose()).toBe(false)
  await dialog.press('Centimetres')
  // The first conversion finds out the surface by itself.
  expect(await dialog.convert()).toEqual({ scale: 0.01, materials: {} })
  expect(dialog.text()).toContain('12 × 0.6 × 3.0 m')
  expect(dialog.text()).toContain('2,000 / 1,200 / 720')
  expect(dialog.offers()).toEqual(['Upload to My Assets'])

  await dialog.choose(assetSurface, 'Sand')
  expect(dialog.offers()).toEqual(['Convert again'])
  await dialog.choose(assetSurface, 'Wood')
  expect(dialog.offers()).toEqual(['Upload to My Assets'])
  await dialog.press('Inches')
  expect(await dialog.convert('Convert again')).toMatchObject({
    scale: 0.0254,
    surfaceType: 'wood',
  })

  expect(dialog.wouldLose()).toBe(true)
  await dialog.press('Upload to My Assets')
  await dialog.shows('chair is in your library.')
  expect(dialog.offers()).toEqual(['In your library'])
  expect(dialog.wouldLose()).toBe(false)
  expect(uploads).toHaveLength(1)
})

test('a corrected file of the same name makes the old result useless', async () => {
  const dialog = await openImport(pick('chair.glb'), pick('chair.glb'))
  expect(dialog.text()).not.toContain('Units the file is in')
  await dialog.convert()
  await dialog.press('Upload to My Assets')
  await dialog.shows('chair is in your library.')

  await dialog.press('Pick again')
  expect(dialog.offers()).toEqual(['Convert again'])
  await dialog.convert('Convert again')
  expect(conversions[1]!.files).not.toBe(conversions[0]!.files)
  expect(dialog.offers()).toEqual(['Upload to My Assets'])
})

test('Cancel also stops an upload', async () => {
  const dialog = await openImport(pick('chair.glb'))
  await dialog.convert()
  await dialog.press('Upload to My Assets')
  expect(uploads[0]!.signal.aborted).toBe(false)
  await dialog.press('Cancel')
  expect(uploads[0]!.signal.aborted).toBe(true)
})

test('a choice made during a conversion is not lost', async () => {
  const dialog = await openImport(pick('chair.glb'))
  await dialog.press('Convert')
  await dialog.choose(assetSurface, 'Rock')
  await act(async () => conversions[0]!.finish(result))
  expect(dialog.offers()).toEqual(['Convert again'])
  expect(await dialog.convert('Convert again')).toMatchObject({ surfaceType: 'rock' })
})

test('foliage never collides, and what is see-through is no foliage', async () => {
  const dialog = await openImport(pick('tree.glb'))
  await dialog.convert()
  const surface = 'What the ball plays Leaves as'
  expect(dialog.isDisabled(surface)).toBe(true)
  expect(dialog.text()).toContain('No collision')
  await dialog.choose('Blend mode of Leaves', 'Translucent')
  expect(dialog.isDisabled('Shading model of Leaves')).toBe(true)
  expect(dialog.isDisabled(surface)).toBe(false)
  expect((await dialog.convert('Convert again')).materials).toEqual({
    Leaves: {
      blendMode: 'translucent',
      twoSided: true,
      shadingModel: 'defaultLit',
      surfaceType: null,
    },
  })
})

test('a double click converts once', async () => {
  const { button, close } = await openImport(pick('bench.glb'))
  const convert = button('Convert')
  await act(async () => {
    convert.click()
    convert.click()
  })
  expect(conversions).toHaveLength(1)
  await close()
})
