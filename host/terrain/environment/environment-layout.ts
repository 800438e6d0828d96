/** Where the terrain tools lie in an environment, and how a child program is told of them. */
import { readdir } from 'node:fs/promises'
import { basename, delimiter, dirname, join } from 'node:path'
import { exists } from '../../files/exists'

export type TerrainPlatform = 'win-64' | 'osx-arm64' | 'linux-64'

const isWindows = process.platform === 'win32'

/**
 * Answers undefined for pairs without an environment, such as win32 with arm64 or darwin with x64.
 */
export function terrainPlatform(
  platform: string = process.platform,
  architecture: string = process.arch,
): TerrainPlatform | undefined {
  if (platform === 'win32' && architecture === 'x64') return 'win-64'
  if (platform === 'darwin' && architecture === 'arm64') return 'osx-arm64'
  if (platform === 'linux' && architecture === 'x64') return 'linux-64'
  return undefined
}

export const binFolderOf = (environmentRoot: string) =>
  isWindows ? join(environmentRoot, 'Library', 'bin') : join(environmentRoot, 'bin')

export const executable = (name: string) => (isWindows ? `${name}.exe` : name)

/** Tools lie in several folders of a Windows environment. */
export function toolFolders(binFolder: string): string[] {
  if (!isWindows) return [binFolder]
  // Expects a folder as binFolderOf builds it: two steps up from env\Library\bin is env, which is
  // searched last, after its Scripts folder.
  const root = dirname(dirname(binFolder))
  return [binFolder, join(root, 'Scripts'), root]
}

/**
 * Tries the paths one after another, so their order decides which one wins.
 */
async function firstExisting(paths: string[]): Promise<string | undefined> {
  for (const path of paths) if (await exists(path)) return path
  return undefined
}

const requiredTools = [
  'pdal',
  'projinfo',
  'gdalinfo',
  'gdalsrsinfo',
  'gdal_translate',
  'gdalwarp',
  'gdaldem',
  'gdaltransform',
  'gdalbuildvrt',
]

/** Each is proven by one of its files. */
const requiredModules = {
  osgeo: '__init__.py',
  osgeo_utils: 'gdal_fillnodata.py',
  numpy: '__init__.py',
}

async function sitePackages(python: string): Promise<string[]> {
  // Windows keeps the packages beside the interpreter. Elsewhere env/bin/python leads to env/lib,
  // where a folder such as python3.11 holds them.
  if (isWindows) return [join(dirname(python), 'Lib', 'site-packages')]
  const library = join(dirname(dirname(python)), 'lib')
  // An unreadable folder gives no names, and every required module is then reported missing.
  const names = await readdir(library).catch(() => [])
  return names
    .filter(name => name.startsWith('python3'))
    .map(name => join(library, name, 'site-packages'))
}

/** What an environment lacks; empty when it can be used. */
export async function missingTerrainTools(binFolder: string): Promise<string[]> {
  const folders = toolFolders(binFolder)
  const find = (tool: string) =>
    firstExisting(folders.map(folder => join(folder, executable(tool))))
  const missing: string[] = []
  for (const tool of requiredTools) if (!(await find(tool))) missing.push(tool)
  const python = await find('python')
  // The modules are looked up relative to the interpreter, so without one only python itself is
  // named.
  if (!python) return [...missing, 'python']
  const packages = await sitePackages(python)
  for (const [module, file] of Object.entries(requiredModules)) {
    const found = await firstExisting(packages.map(folder => join(folder, module, file)))
    if (!found) missing.push(`${module} (Python)`)
  }
  return missing
}

/** The explicit folder when it exists, else the first environment that holds the tools. */
export async function findTerrainBinDir(
  explicit: string | undefined,
  environmentRoots: readonly string[],
): Promise<string | undefined> {
  // The explicit folder needs only to exist; its tools are not looked for here.
  if (explicit && (await exists(explicit))) return explicit
  for (const folder of environmentRoots.map(binFolderOf)) {
    // Only pdal is tested to choose a folder; missingTerrainTools is the full check.
    if (await exists(join(folder, executable('pdal')))) return folder
  }
  return undefined
}

export async function extractorPython(binFolder: string): Promise<string | undefined> {
  const above = dirname(binFolder)
  // Decided by the folder's name, not by the platform: both env/Library/bin and env/bin lead to
  // env.
  const root = basename(above).toLowerCase() === 'library' ? dirname(above) : above
  return firstExisting([
    join(root, 'python.exe'),
    join(root, 'bin', 'python3'),
    join(root, 'bin', 'python'),
  ])
}

export type ChildEnvironment = { TMPDIR: string; [name: string]: string | undefined }

/** The environment of every terrain program. */
export function terrainChildEnv(
  binFolder: string | undefined,
  base: NodeJS.ProcessEnv = process.env,
): NodeJS.ProcessEnv {
  // A copy, so that changes to the result do not reach the base environment.
  if (!binFolder) return { ...base }
  // Windows writes the name as it likes; only one of the two spellings may go on.
  const pathName = Object.keys(base).find(name => isWindows && /^path$/i.test(name)) ?? 'PATH'
  // When Windows spells it "Path", that entry is kept out of the rest and comes back below as
  // PATH.
  const { [pathName]: path, ...rest } = base
  const folders = toolFolders(binFolder).join(delimiter)
  // The share folder lies beside bin: env/Library/bin gives env/Library/share, and env/bin gives
  // env/share.
  const share = join(dirname(binFolder), 'share')
  const projData = base.PROJ_LIB || join(share, 'proj')
  // The rest is spread first, so the names set below win. Values for PDAL, GDAL and PROJ already
  // in the base are kept, and PROJ_DATA falls back to the folder chosen for PROJ_LIB, so the two
  // agree unless the base sets them apart. The tool folders come before the inherited path, so the
  // environment's own programs are found first.
  return {
    ...rest,
    PDAL_BIN: base.PDAL_BIN || join(binFolder, executable('pdal')),
    PATH: path ? `${folders}${delimiter}${path}` : folders,
    TG_TERRAIN_BIN_DIRS: folders,
    GDAL_DATA: base.GDAL_DATA || join(share, 'gdal'),
    PROJ_LIB: projData,
    PROJ_DATA: base.PROJ_DATA || projData,
  }
}
