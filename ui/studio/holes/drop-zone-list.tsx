import { AddButton, type CardBodyProps, ElementRow } from './card-parts'
import styles from './hole-card.module.css'

export function DropZoneList(props: Omit<CardBodyProps, 'slope'>) {
  const { hole, selectedKey, placing, actions } = props
  const zones = hole.elements.filter(({ kind }) => kind === 'dropZone')
  return (
    <section aria-label={`Hole ${hole.holeNumber} drop zones`}>
      <h4>
        Drop Zones
        <AddButton
          type="dropZone"
          name="Add a drop zone"
          title="Place a drop zone on this hole: then tap the map where it goes"
          {...{ hole, placing, actions }}
        />
      </h4>
      {zones.map(({ key }, index) => (
        <ElementRow
          key={key}
          selected={key === selectedKey}
          onSelect={() => actions.selectElement(key)}
          onRemove={() => actions.deleteLayoutElement(key)}
          title="Select this drop zone; drag it on the map to move it"
          removeTitle="Remove this drop zone"
          removeLabel={`Remove drop zone ${index + 1}`}
        >
          <span className={styles.zone}>DZ</span>
          <span className={styles.label}>Drop zone {index + 1}</span>
        </ElementRow>
      ))}
      {zones.length === 0 && (
        <p className={styles.hint}>Click + Add to place a drop zone beside a hazard</p>
      )}
    </section>
  )
}
