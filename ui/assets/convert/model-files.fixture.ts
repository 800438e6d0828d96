/** Small models for tests, written the way modelling programs write them. */
import { Document, WebIO } from '@gltf-transform/core'
import type { ModelFile } from './convert-types'

export const textFile = (name: string, text: string): ModelFile => ({
  name,
  bytes: new TextEncoder().encode(text),
})

type Triple = [number, number, number]
export type Box = { at: Triple; size: Triple }

/** Closed boxes of two triangles a side. */
export function boxes(solids: Box[]) {
  const positions = solids.flatMap(({ at, size }) =>
    Array.from({ length: 8 }, (_, corner) =>
      at.map((start, axis) => start + (corner & (1 << axis) ? size[axis]! : 0)),
    ).flat(),
  )
  const sides = [0, 2, 3, 1, 4, 5, 7, 6, 0, 1, 5, 4, 2, 6, 7, 3, 0, 4, 6, 2, 1, 3, 7, 5]
  const indices = solids.flatMap((_, solid) =>
    [0, 4, 8, 12, 16, 20].flatMap(side =>
      [0, 1, 2, 0, 2, 3].map(corner => sides[side + corner]! + solid * 8),
    ),
  )
  return { positions, indices }
}

/** The same solids as one closed surface, the way a modelling program unites them. */
export function united(solids: Box[]) {
  const lines = [0, 1, 2].map(axis =>
    [...new Set(solids.flatMap(({ at, size }) => [at[axis]!, at[axis]! + size[axis]!]))].sort(
      (a, b) => a - b,
    ),
  )
  const isFilled = (cell: number[]) =>
    solids.some(({ at, size }) =>
      cell.every((place, axis) => {
        const [from, to] = [lines[axis]![place], lines[axis]![place + 1]]
        if (from === undefined || to === undefined) return false
        const middle = (from + to) / 2
        return at[axis]! < middle && middle < at[axis]! + size[axis]!
      }),
    )
  const positions: number[] = []
  const indices: number[] = []
  for (const [x] of lines[0]!.entries()) {
    for (const [y] of lines[1]!.entries()) {
      for (const [z] of lines[2]!.entries()) {
        const cell = [x, y, z]
        if (!isFilled(cell)) continue
        for (const side of [0, 1, 2, 3, 4, 5]) {
          const [axis, far] = [side % 3, side < 3 ? 0 : 1]
          const beside = cell.map((place, at) => (at === axis ? place + far * 2 - 1 : place))
          if (isFilled(beside)) continue
          const corners = [0, 1, 3, 2].map(corner =>
            cell.map((place, at) => {
              const step = at === axis ? far : (corner >> ((at - axis + 2) % 3)) & 1
              return lines[at]![place + step]!
            }),
          )
          const first = positions.length / 3
          positions.push(...(far ? corners : corners.reverse()).flat())
          indices.push(...[0, 1, 2, 0, 2, 3].map(at => at + first))
        }
      }
    }
  }
  return { positions, indices }
}

export function sphere(rings: number, columns: number) {
  const positions: number[] = []
  const indices: number[] = []
  for (let ring = 0; ring <= rings; ring++) {
    for (let column = 0; column < columns; column++) {
      const [down, round] = [(Math.PI * ring) / rings, (2 * Math.PI * column) / columns]
      const width = Math.sin(down)
      positions.push(width * Math.cos(round), Math.cos(down), width * Math.sin(round))
      if (ring === rings) continue
      const [here, next] = [ring * columns + column, ring * columns + ((column + 1) % columns)]
      // At the poles one of the two triangles has no area.
      if (ring > 0) indices.push(here, next, here + columns)
      if (ring < rings - 1) indices.push(next, next + columns, here + columns)
    }
  }
  return { positions, indices }
}

type Shape = { positions: number[]; indices: number[] }

export function objFile(name: string, { positions, indices }: Shape): ModelFile {
  const lines = (kind: string, values: number[]) =>
    values.flatMap((_, at) => (at % 3 === 0 ? `${kind} ${values.slice(at, at + 3).join(' ')}` : []))
  return textFile(
    name,
    [
      ...lines('v', positions),
      ...lines(
        'f',
        indices.map(at => at + 1),
      ),
    ].join('\n'),
  )
}

/** A `.glb` with one node for the shape, changed as the test likes. */
export async function glbFile(
  name: string,
  { positions, indices }: Shape,
  change: (document: Document) => void = () => {},
): Promise<ModelFile> {
  const document = new Document()
  const buffer = document.createBuffer()
  const position = document
    .createAccessor()
    .setType('VEC3')
    .setArray(Float32Array.from(positions))
    .setBuffer(buffer)
  const corners = document.createAccessor().setArray(Uint32Array.from(indices)).setBuffer(buffer)
  const primitive = document
    .createPrimitive()
    .setAttribute('POSITION', position)
    .setIndices(corners)
    .setMaterial(document.createMaterial('Paint'))
  const mesh = document.createMesh().addPrimitive(primitive)
  document.createScene().addChild(document.createNode('Model').setMesh(mesh))
  change(document)
  return { name, bytes: await new WebIO().writeBinary(document) }
}
