import { useMemo } from 'react'
import { speciesLabel } from '../../../../course/catalogs/trees/vegetation-catalog'
import { treeAreaSpacing } from '../../../../course/sources/trees/planting-points'
import type { TreeArea } from '../../../../server/types/map-layers'
import { LookSlider } from '../../look/look-slider'
import type { MapPanelProps } from '../../map/map-panel-props'
import { AreaTreeStyle } from '../species/area-tree-style'
import { speciesInside } from '../species/shown-species'
import { areaSpacing, isTreeAreaShapeId, parseTreeAreaShapeId } from '../stored/drawn-tree-areas'
import styles from '../tree-panels.module.css'
import { usePlants } from './plant-store'

/** The settings of the tree area whose outlines are selected; nothing while there are several. */
export function SelectedTreeArea({ selection }: MapPanelProps) {
  const { areas } = usePlants()
  const own = selection.ids.filter(isTreeAreaShapeId)
  const [areaId, ...others] = new Set(own.map(id => parseTreeAreaShapeId(id).areaId))
  const area = others.length === 0 && areas.find(({ id }) => id === areaId)
  return area ? <TreeAreaCard key={area.id} area={area} /> : null
}

function TreeAreaCard({ area }: { area: TreeArea }) {
  const { trees, areaShapes, mix, onTurf, tools, store } = usePlants()
  const { error } = tools
  const species = useMemo(() => {
    const outlines = areaShapes.filter(({ id }) => parseTreeAreaShapeId(id).areaId === area.id)
    return speciesInside(trees, outlines, mix, onTurf)
  }, [trees, areaShapes, area.id, mix, onTurf])
  return (
    <section className={styles.panel} aria-label="Tree area">
      <h3>Tree area</h3>
      <LookSlider
        label="Spacing"
        name="This tree area's spacing"
        title="How far apart this area's trees stand: changing it lays every tree inside again"
        {...treeAreaSpacing}
        unit="m"
        value={areaSpacing(area)}
        onSet={spacingM => store.changeArea(area, { spacingM })}
      />
      <AreaTreeStyle
        label="This tree area's"
        mix={area.mix}
        courseMix={mix}
        onChange={next => store.changeArea(area, { mix: next })}
      />
      {species.length > 0 && (
        <div className={styles.group}>
          <h4>Planted</h4>
          <ul className={styles.counts} aria-label="Species planted in this area">
            {species.map(({ name, count }) => (
              <li key={name}>
                <div>
                  <span>{speciesLabel(name)}</span>
                  <span>{count.toLocaleString()}</span>
                </div>
              </li>
            ))}
          </ul>
        </div>
      )}
      {error && (
        <p role="alert" className={styles.alert}>
          {error}
        </p>
      )}
    </section>
  )
}
