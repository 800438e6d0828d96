import { readFileSync } from 'node:fs'
import type { Document, GLTF } from '@gltf-transform/core'
import { WebIO } from '@gltf-transform/core'
import { KHRDracoMeshCompression } from '@gltf-transform/extensions'
import { expect, test } from 'vitest'
import { readAssetExtras, readGlb } from '../../../server/asset-extras'
import type { ConversionRefusal } from './conversion-refusal'
import type { ConvertOptions, ModelFile } from './convert-types'
import { boxes, glbFile, objFile, sphere, textFile } from './model-files.fixture'
import { nodePorts } from './node-ports.fixture'
import { runConversion } from './run-conversion'

const ports = nodePorts()

async function convert(files: ModelFile[], options: ConvertOptions = {}) {
  const fractions: number[] = []
  const result = await runConversion(files, options, ports, (_, fraction) =>
    fractions.push(fraction),
  )
  expect(fractions).toEqual(fractions.toSorted((a, b) => a - b))
  const extras = readAssetExtras(result.glb)!
  return { ...result, extras, ...result.summary }
}

async function reasonsOf(files: ModelFile[], options?: ConvertOptions) {
  const error = await convert(files, options).catch((error: ConversionRefusal) => error)
  return 'reasons' in error ? error.reasons : 'converted'
}

/** What stands where, read back from the compressed file. */
async function boundsOf(glb: Uint8Array) {
  const io = new WebIO()
    .registerExtensions([KHRDracoMeshCompression])
    .registerDependencies({ 'draco3d.decoder': await ports.dracoDecoder() })
  const root = (await io.readBinary(glb)).getRoot()
  const places = root
    .listMeshes()[0]!
    .listPrimitives()
    .map(one => one.getAttribute('POSITION')!)
  const over = (pick: 'getMin' | 'getMax', most: (...values: number[]) => number) =>
    [0, 1, 2].map(axis => most(...places.map(place => place[pick]([])[axis]!)))
  const round = (value: number) => Math.round(value * 1000) / 1000 + 0
  return {
    min: over('getMin', Math.min).map(round),
    max: over('getMax', Math.max).map(round),
    triangles: root
      .listMeshes()
      .map(mesh =>
        mesh.listPrimitives().reduce((sum, one) => sum + one.getIndices()!.getCount() / 3, 0),
      ),
    inScene: root.getDefaultScene()!.listChildren().length,
  }
}

const cube = (size: number, at: [number, number, number] = [0, 0, 0]) =>
  boxes([{ at, size: [size, size, size] }])

test('a model is brought to metres and stands on the origin', async () => {
  const made = await convert([objFile('cube.obj', cube(100))], { scale: 0.01 })
  expect(made).toMatchObject({
    size: { x: 1, y: 1, z: 1 },
    lodTriangles: [12],
    sourceFormat: 'obj',
  })
  expect(made.extras.hulls).toHaveLength(1)
  expect(await boundsOf(made.glb)).toEqual({
    min: [-0.5, 0, -0.5],
    max: [0.5, 1, 0.5],
    triangles: [12],
    inScene: 1,
  })
})

test('a placed model keeps its origin, turned and lifted as it stood', async () => {
  const quarterTurn = [0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0.15, 0, 1]
  const beam = boxes([{ at: [0, 0, 0], size: [300, 100, 100] }])
  const options = { scale: 0.01, keepOrigin: true, bake: quarterTurn }
  const { glb } = await convert([objFile('beam.obj', beam)], options)
  expect(await boundsOf(glb)).toMatchObject({ min: [0, 0.15, -3], max: [1, 1.15, 0] })
})

test('a round model gets coarser levels and one solid', async () => {
  const { lodTriangles, extras, glb, previewGlb } = await convert([
    objFile('ball.obj', sphere(31, 40)),
  ])
  expect(lodTriangles[0]).toBe(2400)
  expect(lodTriangles.length).toBeGreaterThanOrEqual(3)
  for (const [level, triangles] of lodTriangles.entries()) {
    if (level > 0) expect(triangles).toBeLessThanOrEqual(lodTriangles[level - 1]! * 0.6)
  }
  expect(extras.hulls).toHaveLength(1)
  expect(extras.hulls[0]!.points.length).toBeLessThanOrEqual(64 * 3)
  // Both files list every level, and show the first alone.
  for (const file of [glb, previewGlb]) {
    expect(readAssetExtras(file)!.lods.map(({ triangles }) => triangles)).toEqual(lodTriangles)
    expect(await boundsOf(file)).toMatchObject({ triangles: lodTriangles, inScene: 1 })
  }
})

//   ┌───────────┐
//   ├──┐     ┌──┤
//   │  │  ○  │  │
test('a ball passes under an arch', async () => {
  const arch = boxes([
    { at: [0, 0, 0], size: [1, 3, 1] },
    { at: [4, 0, 0], size: [1, 3, 1] },
    { at: [0, 3, 0], size: [5, 1, 1] },
  ])
  const { extras } = await convert([objFile('arch.obj', arch)], { keepOrigin: true })
  expect(extras.hulls.length).toBeGreaterThan(1)
  const holdsOpening = extras.hulls.filter(({ points }) =>
    [2.5, 1.5, 0.5].every((value, axis) => {
      const along = points.filter((_, at) => at % 3 === axis)
      return Math.min(...along) < value && value < Math.max(...along)
    }),
  )
  expect(holdsOpening).toEqual([])
})

test('loose leaves get coarser levels, and the ball passes through them', async () => {
  const leaves = { positions: [] as number[], indices: [] as number[] }
  for (let leaf = 0; leaf < 4000; leaf++) {
    const [x, y, z] = [leaf % 20, Math.floor(leaf / 20) % 20, Math.floor(leaf / 400)] as const
    leaves.positions.push(x, y, z, x + 0.5, y, z, x + 0.5, y + 0.5, z + 0.1, x, y + 0.5, z + 0.1)
    leaves.indices.push(...[0, 1, 2, 0, 2, 3].map(corner => corner + leaf * 4))
  }
  const foliage = {
    blendMode: 'masked',
    twoSided: true,
    shadingModel: 'twoSidedFoliage',
    surfaceType: null,
  } as const
  const made = await convert([await glbFile('tree.glb', leaves)], { materials: { Paint: foliage } })
  expect(made.lodTriangles.slice(0, 3)).toEqual([8000, expect.any(Number), expect.any(Number)])
  expect(made.lodTriangles[2]).toBeLessThanOrEqual(2880)
  expect(made.extras.hulls).toEqual([])
  expect(made.materials).toEqual([
    { name: 'Paint', ...foliage, ownSurface: false, surfaceType: 'none' },
  ])
})

test('what cannot become an asset is refused with every reason at once', async () => {
  const tall = boxes([{ at: [0, 0, 0], size: [10, 1640, 10] }])
  expect(await reasonsOf([objFile('tower.obj', tall)])).toEqual([
    'It is 1,640 m high, and an asset is at most 200 m. Is the file in centimetres?',
  ])
  const points = await glbFile('points.glb', cube(1), document => {
    document.getRoot().listMeshes()[0]!.listPrimitives()[0]!.setMode(0)
  })
  expect(await reasonsOf([points])).toEqual([expect.stringContaining('nothing solid')])
  expect(await reasonsOf([textFile('notes.glb', 'hello')])).toEqual([
    expect.stringContaining("notes.glb can't be read"),
  ])
  expect(await reasonsOf([textFile('notes.fbx', 'hello')])).toEqual([
    expect.stringContaining("notes.fbx can't be read"),
  ])
  const picture = Uint8Array.of(0xab, 0x4b, 0x54, 0x58, 0x20)
  const both = await glbFile('both.glb', cube(300), document => {
    const texture = document.createTexture('Bark').setImage(picture).setMimeType('image/ktx2')
    document.getRoot().listMaterials()[0]!.setBaseColorTexture(texture)
  })
  expect(await reasonsOf([both])).toEqual([
    expect.stringContaining('Bark is a KTX2 picture'),
    expect.stringContaining('It is 300 m'),
  ])
})

test('files beside the model are found by their names, whatever folder it names', async () => {
  const glb = await glbFile('a.glb', cube(1), document => {
    const texture = document.createTexture('Bark').setImage(Uint8Array.of(0x89, 0x50, 0x4e, 0x47))
    document.getRoot().listMaterials()[0]!.setBaseColorTexture(texture.setMimeType('image/png'))
  })
  const { json, resources } = await new WebIO().binaryToJSON(glb.bytes as Uint8Array<ArrayBuffer>)
  const [content] = Object.values(resources)
  json.buffers![0]!.uri = 'C:\\models\\My%20Tree.BIN'
  json.images = [{ uri: 'https://elsewhere.test/textures/bark.png' }]
  const model = textFile('tree.gltf', JSON.stringify(json))
  const companion = { name: 'my tree.bin', bytes: content! }

  expect(await reasonsOf([model])).toEqual([expect.stringContaining('needs My Tree.BIN')])
  const made = await convert([companion, model])
  expect(made.textureCount).toBe(0)
  expect(made.notes).toEqual([expect.stringContaining("bark.png wasn't picked")])
  const picture = { name: 'Bark.PNG', bytes: Uint8Array.of(0x89, 0x50, 0x4e, 0x47) }
  expect(await convert([companion, model, picture])).toMatchObject({ textureCount: 1, notes: [] })
})

test('materials of different names stay apart, and those of one name are told apart', async () => {
  const folder = new URL('../../../node_modules/assimpjs/examples/testfiles/', import.meta.url)
  const files = ['cube_with_materials.obj', 'cube_with_materials.mtl', 'cube_texture.png'].map(
    name => ({ name, bytes: new Uint8Array(readFileSync(new URL(name, folder))) }),
  )
  const made = await convert(files)
  expect(made).toMatchObject({ lodTriangles: [12], textureCount: 1, notes: [] })
  const names = made.materials.map(({ name }) => name).toSorted()
  expect(names).toEqual(['Blue', 'Green', 'Red', 'Texture', 'White'])

  const twins = await glbFile('twins.glb', cube(1), document => {
    const primitive = document.getRoot().listMeshes()[0]!.listPrimitives()[0]!
    const second = primitive.clone().setMaterial(document.createMaterial('Paint'))
    document.getRoot().listMeshes()[0]!.addPrimitive(second)
  })
  const choice = { blendMode: 'opaque', twoSided: true, shadingModel: 'defaultLit' } as const
  const painted = await convert([twins], {
    surfaceType: 'rock',
    materials: { 'Paint 2': { ...choice, surfaceType: 'sand' } },
  })
  expect(
    painted.materials.map(({ name, twoSided, ownSurface, surfaceType }) => [
      name,
      twoSided,
      ownSurface,
      surfaceType,
    ]),
  ).toEqual([
    ['Paint', false, false, 'rock'],
    ['Paint 2', true, true, 'sand'],
  ])
  expect(painted.extras.hulls.map(({ surfaceType }) => surfaceType)).toEqual(['rock', 'sand'])
})

/** Hangs another cube into the scene. */
function addCube(document: Document, name: string, size: number, extras = {}) {
  const primitive = document.getRoot().listMeshes()[0]!.listPrimitives()[0]!.clone()
  if (name.startsWith('UCX_')) primitive.setMaterial(document.createMaterial('Collision'))
  const mesh = document.createMesh().addPrimitive(primitive)
  const node = document
    .createNode(name)
    .setMesh(mesh)
    .setScale([size, size, size])
    .setExtras(extras)
  document.getRoot().listScenes()[0]!.addChild(node)
}

test('levels, solids and names that the file brings along are kept, not drawn', async () => {
  const file = await glbFile('bench.glb', sphere(12, 16), document => {
    addCube(document, 'UCX_Bench', 1.5, { teskgolf: { surfaceType: 'metal' } })
    addCube(document, 'Bench_LOD1', 1)
    document.getRoot().setExtras({
      teskgolf: { name: 'Old bench', sourceId: 'bench-7', surfaceType: 'stone' },
    })
  })
  const made = await convert([file])
  expect(made).toMatchObject({
    assetName: 'Old bench',
    sourceId: 'bench-7',
    surfaceType: 'rock',
    lodTriangles: [352],
    size: { x: 2, y: 2 },
  })
  expect(made.materials.map(({ name }) => name)).toEqual(['Paint'])
  expect(made.extras.hulls).toEqual([expect.objectContaining({ surfaceType: 'metal' })])

  // Its own output can be read again, but gives nobody the id by which they could replace the player's asset.
  const again = await convert([{ name: 'bench.glb', bytes: made.glb }])
  expect(again).toMatchObject({ assetName: 'Old bench', surfaceType: 'rock' })
  expect(again.sourceId).toBeUndefined()
  expect(again.extras.hulls).toEqual(made.extras.hulls)
})

test('a Collada file in inches with z up stands upright and still, in the unit the player says', async () => {
  const { positions, indices } = boxes([{ at: [0, 0, 0], size: [1, 2, 3] }])
  const dae = `<?xml version="1.0"?>
<COLLADA xmlns="http://www.collada.org/2005/11/COLLADASchema" version="1.4.1">
  <asset><unit name="inch" meter="0.0254"/><up_axis>Z_UP</up_axis></asset>
  <library_geometries><geometry id="g"><mesh>
    <source id="p"><float_array id="a" count="24">${positions.join(' ')}</float_array>
      <technique_common><accessor source="#a" count="8" stride="3">
        <param name="X" type="float"/><param name="Y" type="float"/><param name="Z" type="float"/>
      </accessor></technique_common></source>
    <vertices id="v"><input semantic="POSITION" source="#p"/></vertices>
    <triangles count="12"><input semantic="VERTEX" source="#v" offset="0"/><p>${indices.join(' ')}</p></triangles>
  </mesh></geometry></library_geometries>
  <library_visual_scenes><visual_scene id="s"><node id="n">
    <matrix sid="place">1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1</matrix>
    <instance_geometry url="#g"/>
  </node></visual_scene></library_visual_scenes>
  <scene><instance_visual_scene url="#s"/></scene>
</COLLADA>`
  const broken = `<library_animations><animation>
    <sampler id="turn"><input semantic="INPUT" source="#gone"/><input semantic="OUTPUT" source="#gone"/></sampler>
    <channel source="#turn" target="n/place"/>
  </animation></library_animations>`
  const moving = dae.replace('<library_geometries>', `${broken}<library_geometries>`)
  const { size } = await convert([textFile('box.dae', moving)])
  expect([size.x, size.y, size.z].map(side => Math.round(side * 100) / 100)).toEqual([1, 3, 2])
})

test('values and corners that no file may have are set right', async () => {
  const shape = cube(1)
  // Another triangle, with a corner that is nowhere.
  shape.positions.push(Number.NaN, 0, 0)
  shape.indices.push(0, 1, 8)
  const odd = await glbFile('odd.glb', shape, document => {
    document
      .getRoot()
      .listMaterials()[0]!
      .setRoughnessFactor(-2.2)
      .setMetallicFactor(7)
      .setEmissiveFactor([3, 0, 0])
  })
  const { glb, lodTriangles } = await convert([odd])
  expect(lodTriangles).toEqual([12])
  const { materials } = readGlb(glb)!.json as GLTF.IGLTF
  expect(materials).toEqual([
    expect.objectContaining({
      emissiveFactor: [1, 0, 0],
      pbrMetallicRoughness: { roughnessFactor: 0 },
    }),
  ])
})

test('twenty materials with the same picture have one texture', async () => {
  const file = await glbFile('wall.glb', cube(1), document => {
    const [mesh] = document.getRoot().listMeshes()
    for (let copy = 0; copy < 20; copy++) {
      const texture = document
        .createTexture(`Brick ${copy}`)
        .setMimeType('image/png')
        .setImage(Uint8Array.of(0x89, 0x50, 0x4e, 0x47))
      const material = document.createMaterial(`Wall ${copy}`).setBaseColorTexture(texture)
      mesh!.addPrimitive(mesh!.listPrimitives()[0]!.clone().setMaterial(material))
    }
  })
  expect(await convert([file])).toMatchObject({ textureCount: 1, notes: [] })
})

test('a model with very many triangles is reduced', async () => {
  const compressed = readFileSync(
    new URL('../../../node_modules/draco3dgltf/bunny.drc', import.meta.url),
  )
  const json = {
    asset: { version: '2.0' },
    extensionsUsed: ['KHR_draco_mesh_compression'],
    extensionsRequired: ['KHR_draco_mesh_compression'],
    buffers: [{ uri: 'bunny.drc', byteLength: compressed.length }],
    bufferViews: [{ buffer: 0, byteLength: compressed.length }],
    accessors: [
      { componentType: 5126, count: 34834, type: 'VEC3', min: [-1, -1, -1], max: [1, 1, 1] },
      { componentType: 5125, count: 69451 * 3, type: 'SCALAR' },
    ],
    meshes: [
      {
        primitives: [
          {
            attributes: { POSITION: 0 },
            indices: 1,
            extensions: {
              KHR_draco_mesh_compression: { bufferView: 0, attributes: { POSITION: 0 } },
            },
          },
        ],
      },
    ],
    // Four of them have more triangles than an asset may have.
    nodes: [0, 1, 2, 3].map(x => ({ mesh: 0, translation: [x, 0, 0] })),
    scenes: [{ nodes: [0] }],
    scene: 0,
  }
  const file = (nodes: number[]) => [
    textFile('bunny.gltf', JSON.stringify({ ...json, scenes: [{ nodes }] })),
    { name: 'bunny.drc', bytes: new Uint8Array(compressed) },
  ]
  const one = await convert(file([0]))
  expect(one.lodTriangles).toHaveLength(5)
  expect(one.lodTriangles[0]).toBe(69451)

  const four = await convert(file([0, 1, 2, 3]))
  expect(four.lodTriangles[0]).toBeLessThanOrEqual(200_000)
  expect(four.notes).toEqual([expect.stringContaining('It had 277,804 triangles')])
})

test('an OBJ model that comes without its materials says so', async () => {
  const plain = objFile('tree.obj', cube(1))
  const text = new TextDecoder().decode(plain.bytes)
  const model = textFile('tree.obj', `mtllib tree.mtl\n${text.replace('f ', 'usemtl Bark\nf ')}`)
  const notesOf = async (...files: ModelFile[]) => (await convert(files)).notes
  expect(await notesOf(model)).toEqual([expect.stringContaining('.mtl file was picked')])
  expect(await notesOf(model, textFile('tree.mtl', 'newmtl Bark'))).toEqual([])
  expect(await notesOf(plain)).toEqual([])
})

test('a material that a program wrote as wholly clear is solid', async () => {
  const { bytes } = objFile('', cube(1))
  const model = `mtllib gate.mtl\nusemtl Iron\n${new TextDecoder().decode(bytes)}`
  const materials = 'newmtl Iron\nKd 0 0 1\nTr 1'
  const made = await convert([textFile('gate.obj', model), textFile('gate.mtl', materials)])
  expect(made.materials).toMatchObject([{ name: 'Iron', blendMode: 'opaque' }])
})

test('of several models picked at once, the one that is converted says so', async () => {
  const models = [objFile('chair.obj', cube(1)), objFile('table.obj', cube(1))]
  expect((await convert(models)).notes).toEqual([expect.stringContaining('Only chair.obj')])
})
