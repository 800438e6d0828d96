/**
 * The bytes of a tree tile: a header with each field's least value and bit width,
 * then the trees as one bit stream, lowest bit first. OpenStreetMap ids and taxa
 * are kept beside the bytes. Format 1 lacks the species and is only read.
 */
export interface TreeRecord {
  /** Steps eastward and northward inside the tile. */
  xq: number
  yq: number
  /** Decimetres; 0 is unknown. */
  heightDm: number
  crownDm: number
  /** Numbers of names, from 1; 0 is none. */
  group: number
  leaf: number
  cycle: number
  /** Place in `treeSources`. */
  source: number
  species: number
  flags: number
  /** Present exactly on trees whose source is OpenStreetMap. */
  osmId?: number
  osmTaxon?: string | null
}

/** The stored fields in their order, with the greatest value of each. */
const fieldLimits = [
  ['xq', 16383],
  ['yq', 16383],
  ['heightDm', 65535],
  ['crownDm', 65535],
  ['group', 255],
  ['leaf', 3],
  ['cycle', 4],
  ['source', 7],
  ['species', 65535],
  ['flags', 63],
] as const satisfies readonly (readonly [keyof TreeRecord, number])[]

const formats = new Map([
  [1, fieldLimits.filter(([field]) => field !== 'species')],
  [2, [...fieldLimits]],
])

const osmSource = 0
const fieldsStart = 5
const headerSize = (fieldCount: number) => fieldsStart + 3 * fieldCount

/** A tile whose trees are all alike needs no bytes for them, so only this bounds its count. */
const mostBitlessTrees = 65536

export interface EncodedTreeTile {
  bytes: Uint8Array<ArrayBuffer>
  osmIds: number[]
  osmTaxa: (string | null)[]
}

/** The bytes depend only on the set of trees, not on their order. */
export function encodeTreeTile(records: readonly TreeRecord[]): EncodedTreeTile {
  const trees = [...records].sort(inStoredOrder)
  const fields = fieldLimits.map(([field, limit]) => {
    let min = trees.length > 0 ? limit : 0
    let max = 0
    for (const tree of trees) {
      const value = checkedValue(tree[field] ?? 0, field, limit)
      min = Math.min(min, value)
      max = Math.max(max, value)
    }
    return { field, min, width: 32 - Math.clz32(max - min) }
  })
  const treeBits = fields.reduce((sum, { width }) => sum + width, 0)
  const header = headerSize(fields.length)
  const bytes = new Uint8Array(header + Math.ceil((trees.length * treeBits) / 8))
  const view = new DataView(bytes.buffer)
  view.setUint8(0, 2)
  view.setUint32(1, trees.length, true)
  fields.forEach(({ min, width }, index) => {
    view.setUint16(fieldsStart + 3 * index, min, true)
    view.setUint8(fieldsStart + 3 * index + 2, width)
  })

  const osmIds: number[] = []
  const osmTaxa: (string | null)[] = []
  let offset = header
  let pending = 0
  let pendingBits = 0
  for (const tree of trees) {
    for (const { field, min, width } of fields) {
      pending |= ((tree[field] ?? 0) - min) << pendingBits
      pendingBits += width
      while (pendingBits >= 8) {
        bytes[offset++] = pending
        pending >>>= 8
        pendingBits -= 8
      }
    }
    if (tree.source === osmSource) {
      osmIds.push(checkedOsmId(tree.osmId))
      osmTaxa.push(tree.osmTaxon ?? null)
    }
  }
  if (pendingBits > 0) bytes[offset] = pending
  return { bytes, osmIds, osmTaxa }
}

function inStoredOrder(a: TreeRecord, b: TreeRecord): number {
  for (const [field] of fieldLimits) {
    const difference = (a[field] ?? 0) - (b[field] ?? 0)
    if (difference !== 0) return difference
  }
  const idDifference = (a.osmId ?? 0) - (b.osmId ?? 0)
  if (idDifference !== 0) return idDifference
  const [taxonA, taxonB] = [a.osmTaxon ?? '', b.osmTaxon ?? '']
  // By code units: the order of a locale would change the bytes from place to place.
  return taxonA < taxonB ? -1 : Number(taxonA > taxonB)
}

function checkedValue(value: number, field: string, limit: number): number {
  if (Number.isInteger(value) && value >= 0 && value <= limit) return value
  throw new Error(`tree ${field} ${value} is outside 0..${limit}`)
}

function checkedOsmId(id: number | undefined): number {
  if (id !== undefined && Number.isSafeInteger(id) && id > 0) return id
  throw new Error('an osm tree with no OSM id')
}

/** The trees in stored order. Whatever is read here can be written again. */
export function decodeTreeTile(
  bytes: Uint8Array,
  osmIds: readonly string[] = [],
  taxa: readonly (string | null)[] | null = null,
): TreeRecord[] {
  const noHeader = () => new Error(`a tree tile of ${bytes.length} bytes has no header`)
  if (bytes.length < 1) throw noHeader()
  const limits = formats.get(bytes[0]!)
  if (!limits) throw new Error(`tree tile format ${bytes[0]} is not 1 or 2`)
  const header = headerSize(limits.length)
  if (bytes.length < header) throw noHeader()

  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const count = view.getUint32(1, true)
  const fields = limits.map(([field, limit], index) => ({
    field,
    limit,
    min: view.getUint16(fieldsStart + 3 * index, true),
    width: view.getUint8(fieldsStart + 3 * index + 2),
  }))
  const treeBits = fields.reduce((sum, { width }) => sum + width, 0)
  const cutShort = header + Math.ceil((count * treeBits) / 8) > bytes.length
  if (cutShort || (treeBits === 0 && count > mostBitlessTrees)) {
    throw new Error(`a tree tile of ${count} trees is cut short`)
  }
  const wide = fields.find(({ width }) => width > 16)
  if (wide) throw new Error(`a tree tile has ${wide.width} bits for ${wide.field}`)

  let offset = header
  let pending = 0
  let pendingBits = 0
  const readBits = (width: number) => {
    while (pendingBits < width) {
      pending |= bytes[offset++]! << pendingBits
      pendingBits += 8
    }
    const value = pending & ((1 << width) - 1)
    pending >>>= width
    pendingBits -= width
    return value
  }

  const trees: TreeRecord[] = []
  let osmTrees = 0
  for (let index = 0; index < count; index++) {
    const tree: TreeRecord = {
      xq: 0,
      yq: 0,
      heightDm: 0,
      crownDm: 0,
      group: 0,
      leaf: 0,
      cycle: 0,
      source: 0,
      species: 0,
      flags: 0,
    }
    for (const { field, limit, min, width } of fields) {
      tree[field] = checkedValue(min + readBits(width), field, limit)
    }
    if (tree.source === osmSource) {
      const id = osmIds[osmTrees]
      if (id === undefined) throw new Error('a tree tile has more osm trees than OSM ids')
      tree.osmId = checkedOsmId(Number(id))
      tree.osmTaxon = taxa?.[osmTrees] ?? null
      osmTrees++
    }
    trees.push(tree)
  }
  if (osmIds.length !== osmTrees) {
    throw new Error(`a tree tile has ${osmIds.length} OSM ids for ${osmTrees} osm trees`)
  }
  if (taxa && taxa.length !== osmTrees) {
    throw new Error(`a tree tile has ${taxa.length} OSM taxa for ${osmTrees} osm trees`)
  }
  return trees
}
