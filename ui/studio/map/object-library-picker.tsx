import { type FurnitureType, furnitureCatalog } from '../../../course/catalogs/buildings/furniture'
import type { ObjectBrush } from '../../../course/layout/lay-library-objects'
import { libraryObjectSpacing } from '../../../course/sources/map/placed-objects'
import { Button } from '../../kit/button'
import styles from './object-library-picker.module.css'

export type ObjectBrushKind = 'single' | 'scatter' | 'row'

/** By the surface of the drawing tool. */
export const objectBrushKinds: ReadonlyMap<string, ObjectBrushKind> = new Map([
  ['library_object', 'single'],
  ['library_object_scatter', 'scatter'],
  ['library_object_row', 'row'],
])

const libraryObjectHints: Record<ObjectBrushKind, (name: string) => string> = {
  single: name => `Each tap on the map drops a ${name}.`,
  scatter: name =>
    `Draw an area: copies of the ${name} are strewn over it, each turned its own way.`,
  row: name => `Draw a line: a ${name} stands every few metres along it, facing across it.`,
}

const categories = [
  { id: 'golf', label: 'Golf' },
  { id: 'yard', label: 'Yard' },
  { id: 'street', label: 'Street' },
  { id: 'scenery', label: 'Scenery' },
] as const

type Props = {
  brush: ObjectBrush
  kind: ObjectBrushKind
  onChange: (brush: ObjectBrush) => void
}

/** Chooses what is placed on the course, and how. */
export function ObjectLibraryPicker({ brush, kind, onChange }: Props) {
  const { objectType, spacingM, snap } = brush
  const picked = furnitureCatalog.find(({ type }) => type === objectType)
  const { min, max } = libraryObjectSpacing
  const setSpacing = (spacing: number) =>
    onChange({ ...brush, spacingM: Math.min(max, Math.max(min, spacing)) })
  return (
    <div className={styles.picker}>
      {categories.map(({ id, label }) => (
        <section key={id}>
          <h4>{label}</h4>
          <div role="radiogroup" aria-label={`${label} objects`} className={styles.objects}>
            {furnitureCatalog
              .filter(({ category }) => category === id)
              .map(object => (
                <ObjectLibraryButton
                  key={object.type}
                  object={object}
                  picked={object === picked}
                  onPick={() => onChange({ ...brush, objectType: object.type })}
                />
              ))}
          </div>
        </section>
      ))}
      {kind !== 'single' && (
        <div className={styles.row}>
          <span>Spacing</span>
          <Button
            size="sm"
            title="Put them closer together"
            disabled={spacingM <= min}
            onClick={() => setSpacing(spacingM - 1)}
          >
            Closer
          </Button>
          <output>{`${spacingM} m`}</output>
          <Button
            size="sm"
            title="Put them further apart"
            disabled={spacingM >= max}
            onClick={() => setSpacing(spacingM + 1)}
          >
            Further
          </Button>
        </div>
      )}
      <div className={styles.row}>
        <Button
          size="sm"
          aria-pressed={snap}
          title="Snap: each object to a half-metre grid and turned in 15° steps"
          onClick={() => onChange({ ...brush, snap: !snap })}
        >
          {`Snap ${snap ? 'on' : 'off'}`}
        </Button>
      </div>
      {picked && (
        <p className={styles.hint}>
          {`${libraryObjectHints[kind](picked.name.toLowerCase())} Select one to move, turn or size it.`}
        </p>
      )}
    </div>
  )
}

type ButtonProps = { object: FurnitureType; picked: boolean; onPick: () => void }

function ObjectLibraryButton({ object, picked, onPick }: ButtonProps) {
  const { name, hint, ready, waitsOn } = object
  return (
    // biome-ignore lint/a11y/useSemanticElements: a tile with two lines, which an input cannot hold.
    <button
      type="button"
      role="radio"
      aria-checked={picked}
      className={styles.object}
      disabled={!ready}
      title={
        ready
          ? `Place a ${name.toLowerCase()}: ${hint}`
          : `${name}: not in the game yet, it waits on ${waitsOn}`
      }
      onClick={onPick}
    >
      {name}
      {!ready && <small>Coming soon</small>}
    </button>
  )
}
