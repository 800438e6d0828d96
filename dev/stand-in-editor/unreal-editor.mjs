/**
 * Stands in for the Unreal editor run without a window. It understands the same command line,
 * writes the same log lines and markers, and works on the project's real files, so that what
 * comes out of one job can go into the next. `stand-in.json` in the engine's folder can make
 * a job fail, hang or crash at any of its steps.
 */
import { spawn } from 'node:child_process'
import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { strToU8, zipSync } from 'fflate'

const engine = process.env.STAND_IN_ENGINE
const [projectFile, ...options] = process.argv.slice(2)
const project = dirname(projectFile)
const optionOf = name => options.find(one => one.startsWith(`-${name}=`))?.slice(name.length + 2)
const logPath = optionOf('abslog')
const [scriptPath, ...given] = (optionOf('ExecutePythonScript') ?? '').split(' ')
const job = basename(scriptPath, '.py')

if (!scriptPath) {
  writeFileSync(join(engine, 'opened.json'), JSON.stringify([projectFile, ...options]))
  process.exit()
}

const pluginFolder = name => join(project, 'Plugins', name)

function log(line, category = 'LogPython') {
  const time = new Date().toISOString().replaceAll('-', '.').replace('T', '-').replaceAll(':', '.')
  appendFileSync(logPath, `[${time.slice(0, 19)}:000][  0]${category}: ${line}\n`)
}

/** The editor goes on after a script failed, and even then ends with code 0. */
function fail(marker, text) {
  log(`${marker} ${text}`)
  process.exit()
}

const plan = join(engine, 'stand-in.json')
const readPlan = () => (existsSync(plan) ? JSON.parse(readFileSync(plan, 'utf8')) : {})
const trouble = readPlan()[job]

/** One place where the job may be told to wait, or to go wrong. */
async function step(name, marker) {
  while (readPlan().waitsAt === name) await new Promise(resolve => setTimeout(resolve, 100))
  if (trouble?.at !== name) return
  if (trouble.how === 'fail') fail(marker, trouble.text ?? `the stand-in failed at ${name}`)
  if (trouble.how === 'crash') process.kill(process.pid, 'SIGSEGV')
  // As the cooking tools of the real one, this helper would outlive its parent.
  const helper = spawn('sleep', ['600'], { stdio: 'ignore' })
  writeFileSync(join(engine, 'hanging.json'), JSON.stringify([process.pid, helper.pid]))
  await new Promise(() => setInterval(() => {}, 1000))
}

const filesOf = folder =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(name =>
    statSync(join(folder, name)).isFile(),
  )

const jobs = {
  async ue_export_course([assetPath]) {
    const failed = 'PY_EXPORT_FAIL'
    const [, plugin, asset] = assetPath.split('/')
    const folder = pluginFolder(plugin)
    const definition = join(folder, 'Content', `${asset}.uasset`)
    if (!existsSync(definition)) fail(failed, `no data asset at ${assetPath}`)
    await step('start', failed)
    log('PY_EXPORT: running ExportCoursePaks')
    log('Display: Cooked packages 12 Packages Remain 30 Total 42', 'LogCook')
    await step('cook', failed)
    // The data asset of a stand-in project is the definition itself.
    const course = JSON.parse(readFileSync(definition, 'utf8'))
    const { platforms = ['Windows', 'Linux'], pakBytes = 0, ...courseDefinition } = course
    const files = { 'course_definition.json': strToU8(JSON.stringify(courseDefinition)) }
    const content = Object.fromEntries(
      filesOf(folder).map(name => [name, readFileSync(join(folder, name), 'base64')]),
    )
    for (const platform of platforms) {
      const stem = `Paks/${plugin}Plotwright-${platform}`
      files[`${stem}.pak`] = strToU8(JSON.stringify(content))
      files[`${stem}.utoc`] = strToU8(`toc of ${platform}`)
      files[`${stem}.ucas`] = new Uint8Array(pakBytes + 1)
    }
    const zipName = `${plugin}.zip`
    const exports = join(project, 'Saved', 'CourseExports')
    mkdirSync(exports, { recursive: true })
    writeFileSync(join(exports, zipName), zipSync(files, { level: 1 }))
    await step('zip', failed)
    log(`PY_EXPORT_OK ${zipName}`)
  },

  async ue_duplicate_course([source, target]) {
    const failed = 'PY_DUPLICATE_FAIL'
    if (!existsSync(pluginFolder(source))) fail(failed, `no plugin ${source}`)
    if (existsSync(pluginFolder(target))) fail(failed, `${target} exists already`)
    await step('start', failed)
    log(`PY_DUPLICATE: ${source} -> ${target}`)
    mkdirSync(pluginFolder(target), { recursive: true })
    await step('copy', failed)
    cpSync(pluginFolder(source), pluginFolder(target), { recursive: true })
    rmSync(join(pluginFolder(target), `${source}.uplugin`), { force: true })
    writeFileSync(join(pluginFolder(target), `${target}.uplugin`), '{}')
    // The copy is saved by this engine, whichever made the original.
    const content = join(pluginFolder(target), 'Content')
    for (const name of readdirSync(content).filter(one => /^DA_.*\.uasset$/.test(one))) {
      const { engineVersion: _, ...asset } = JSON.parse(readFileSync(join(content, name), 'utf8'))
      writeFileSync(join(content, name), JSON.stringify(asset))
    }
    log(`PY_DUPLICATE_OK ${target}`)
  },

  async ue_migrate_course([mapPackage, targetLevel]) {
    const failed = 'PY_MIGRATE_FAIL'
    const fileOf = path => {
      const [, root, ...rest] = path.split('/')
      const content = join(root === 'Game' ? project : pluginFolder(root), 'Content')
      return `${join(content, ...rest)}.umap`
    }
    if (!existsSync(fileOf(mapPackage))) fail(failed, 'no-map')
    await step('start', failed)
    log('PY_MIGRATE_PROGRESS Opening the course map…')
    log('proc-mesh -> dynamic-mesh: Actors=7')
    log('Baked 3 / 7 meshes')
    await step('bake', failed)
    if (mapPackage !== targetLevel) cpSync(fileOf(mapPackage), fileOf(targetLevel))
    log('PY_MIGRATE_OK 18')
  },

  async ue_rescue_pak([pakPath, plugin, manifestPath]) {
    const failed = 'RESCUE_PAK_FAIL'
    // A mounted package and a plugin of the same name would hide each other.
    if (existsSync(pluginFolder(plugin))) fail(failed, `${plugin} is in the way of the pak`)
    await step('start', failed)
    const material = join(project, 'Content', 'Materials', 'M_Rock.uasset')
    if (existsSync(material)) {
      const backups = join(project, 'Saved', 'CourseRescue', plugin, 'MirrorBackup')
      const backup = join(backups, 'M_Rock.uasset')
      mkdirSync(backups, { recursive: true })
      cpSync(material, backup)
      const list = [{ original: material, backup }]
      writeFileSync(join(backups, 'backup-manifest.json'), JSON.stringify(list))
      writeFileSync(material, 'stubbed')
    }
    await step('capture', failed)
    const staging = pluginFolder('CourseRescueStaging')
    const content = JSON.parse(readFileSync(pakPath, 'utf8'))
    for (const [name, bytes] of Object.entries(content)) {
      const path = join(staging, 'Content', plugin, name)
      mkdirSync(dirname(path), { recursive: true })
      writeFileSync(path, Buffer.from(bytes, 'base64'))
    }
    writeFileSync(join(staging, 'CourseRescueStaging.uplugin'), '{}')
    writeFileSync(manifestPath, JSON.stringify({ plugin, files: Object.keys(content) }))
    log(`RESCUE_PAK_OK ${Object.keys(content).length}/40`)
  },

  async ue_apply_rescue([plugin, manifestPath, target, imagePath]) {
    const failed = 'RESCUE_APPLY_FAIL'
    const name = target === '-' ? plugin : target
    const staged = join(pluginFolder('CourseRescueStaging'), 'Content', plugin)
    const { files } = JSON.parse(readFileSync(manifestPath, 'utf8'))
    if (!existsSync(staged)) fail(failed, 'nothing was captured')
    await step('start', failed)
    mkdirSync(pluginFolder(name), { recursive: true })
    await step('build', failed)
    cpSync(staged, pluginFolder(name), { recursive: true })
    writeFileSync(join(pluginFolder(name), `${name}.uplugin`), '{}')
    if (imagePath) cpSync(imagePath, join(pluginFolder(name), 'Content', 'course-image.png'))
    log(`RESCUE_APPLY_OK 40/${files.length}`)
  },

  async ue_export_custom_assets([plugin, canvasSize]) {
    const failed = 'PY_CUSTOM_ASSETS_FAIL'
    await step('start', failed)
    for (const stage of ['opening', 'loading']) log(`PY_CUSTOM_ASSETS_STEP ${stage}`)
    log('PY_CUSTOM_ASSETS: 240 actors, 3 the creator’s')
    const folder = join(project, 'Saved', 'CustomAssetExport', plugin)
    mkdirSync(folder, { recursive: true })
    const meshes = ['Bench', 'Starter hut'].map((name, index) => {
      const file = `m${index}.glb`
      writeFileSync(join(folder, file), boxModel(1 + 2 * index, name))
      log(`PY_CUSTOM_ASSETS_MESH ${index + 1}/2 ${name}`)
      return { id: `mesh-${index}`, name, file }
    })
    await step('meshes', failed)
    const size = Number(canvasSize)
    const instance = (index, mesh, x, more = {}) => ({
      id: `instance-${index}`,
      mesh,
      actor: `Prop_${index}`,
      canvas: [x * size, size / 2],
      yawDeg: 30 * index,
      scale: 1,
      ...more,
    })
    const manifest = {
      canvasSizeM: size,
      meshes,
      instances: [
        instance(0, 'mesh-0', 0.4),
        instance(1, 'mesh-0', 0.45),
        instance(2, 'mesh-1', 0.5, { liftM: 0.3 }),
      ],
      listed: [
        { actor: 'Birds_2', class: 'AmbientSound', kind: 'sound', why: 'sounds stay behind' },
      ],
    }
    const path = join(folder, 'manifest.json')
    writeFileSync(path, JSON.stringify(manifest))
    log(`PY_CUSTOM_ASSETS_OK ${path}`)
  },
}

/** A box standing on the ground, as binary glTF. */
function boxModel(side, name) {
  const corners = [0, 1, 2, 3, 4, 5, 6, 7].flatMap(corner => [
    (corner & 1 ? 0.5 : -0.5) * side,
    corner & 2 ? side : 0,
    (corner & 4 ? 0.5 : -0.5) * side,
  ])
  const faces = [
    [0, 2, 3, 1],
    [4, 5, 7, 6],
    [0, 1, 5, 4],
    [2, 6, 7, 3],
    [0, 4, 6, 2],
    [1, 3, 7, 5],
  ]
  const triangles = faces.flatMap(([a, b, c, d]) => [a, b, c, a, c, d])
  const bytes = Buffer.concat([
    Buffer.from(new Float32Array(corners).buffer),
    Buffer.from(new Uint16Array(triangles).buffer),
  ])
  const half = side / 2
  const json = JSON.stringify({
    asset: { version: '2.0' },
    scene: 0,
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0, name }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 }, indices: 1, material: 0 }] }],
    materials: [{ name, pbrMetallicRoughness: { baseColorFactor: [0.5, 0.35, 0.2, 1] } }],
    buffers: [{ byteLength: bytes.length }],
    bufferViews: [
      { buffer: 0, byteLength: 96 },
      { buffer: 0, byteOffset: 96, byteLength: 72 },
    ],
    accessors: [
      {
        bufferView: 0,
        componentType: 5126,
        count: 8,
        type: 'VEC3',
        min: [-half, 0, -half],
        max: [half, side, half],
      },
      { bufferView: 1, componentType: 5123, count: 36, type: 'SCALAR' },
    ],
  })
  const text = Buffer.from(json.padEnd(Math.ceil(json.length / 4) * 4))
  const chunk = (type, data) => {
    const head = Buffer.alloc(8)
    head.writeUInt32LE(data.length)
    head.write(type, 4, 'latin1')
    return Buffer.concat([head, data])
  }
  const body = Buffer.concat([chunk('JSON', text), chunk('BIN\0', bytes)])
  const head = Buffer.alloc(12)
  head.write('glTF')
  head.writeUInt32LE(2, 4)
  head.writeUInt32LE(12 + body.length, 8)
  return Buffer.concat([head, body])
}

mkdirSync(dirname(logPath), { recursive: true })
log('Display: Running engine without a window', 'LogInit')
await jobs[job](given)
