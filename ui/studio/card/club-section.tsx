import {
  cardDraftKey,
  isNewCourseId,
  newClubRowId,
} from '../../../course/draft/changes/card-draft-keys'
import type { EditableCard } from '../../../server/types/directory-course'
import { useDraft } from '../../draft/use-draft'
import { isCanvasChange } from '../../terrain/surroundings/surroundings-choice'
import { AddressLookup } from './address-lookup'
import { useCourseRecord } from './course-record-context'
import styles from './record.module.css'
import { draftValue } from './record-cells'
import { RecordField } from './record-field'
import { TownPicker } from './town-picker'
import { type HeldPlace, usePlace } from './use-place'

type Props = {
  card: EditableCard
  /** Of the club of a course that is being added. */
  newPlace: HeldPlace | undefined
  isNew: boolean
}

/** The club that the draft chose for the course. */
export function ClubSection({ card, newPlace, isNew }: Props) {
  const { editedCells } = useCourseRecord()
  const { id, clubId } = card.course
  const chosen = draftValue(editedCells, { table: 'courses', rowId: id, field: 'clubId' }, clubId)
  const isNewClub = chosen === newClubRowId
  return (
    <section className={styles.section}>
      <header>
        <h2>{isNewClub && !isNew ? 'The new club' : 'The club'}</h2>
        {isNew && (
          <p>
            a club of this name near where you place the course is used, else one is made · blank
            takes the course's name
          </p>
        )}
        {isNewClub && !isNew && (
          <p>
            created when you submit your draft · blanks keep {card.club?.name || 'the old club'}'s
          </p>
        )}
      </header>
      {newPlace ? (
        <ClubFields card={card} isNewClub={isNewClub} held={newPlace} />
      ) : (
        // A new club starts blank, and one that the course was moved to in its own place.
        <PlacedClubFields key={`${chosen} ${card.club?.id}`} card={card} isNewClub={isNewClub} />
      )}
    </section>
  )
}

type ClubFieldsProps = { card: EditableCard; isNewClub: boolean }

function PlacedClubFields(props: ClubFieldsProps) {
  const { country, state } = props.card.club ?? {}
  const held = usePlace(() => ({ country: country ?? '', state: state ?? '' }))
  return <ClubFields {...props} held={held} />
}

function ClubFields({ card, isNewClub, held }: ClubFieldsProps & { held: HeldPlace }) {
  const { editedCells, pendingFor, setDraft } = useCourseRecord()
  const { drop, terrain } = useDraft(draft => ({
    drop: draft.drop,
    terrain: draft.slot('terrain'),
  }))
  const club = isNewClub ? null : card.club
  const rowId = club?.id ?? newClubRowId
  const region = held.place.state || held.place.country
  // A club of its own stays in the town that the course is in, unless another is picked.
  const isElsewhere = region !== (card.club?.state || card.club?.country)

  // A footprint that was just placed says where a new town would be.
  const footprint = terrain.find(isCanvasChange)
  const position = footprint
    ? { lat: footprint.centerLat, lon: footprint.centerLon }
    : card.course.position

  const townCell = { table: 'clubs', rowId, field: 'cityId' }
  const townDraft = editedCells.get(cardDraftKey(townCell))
  const townId = townDraft ? townDraft.value : (club?.cityId ?? null)
  const waitingTown = pendingFor.get(cardDraftKey(townCell))

  const addressCell = { table: 'clubs', rowId, field: 'address' }
  const name = draftValue(editedCells, { table: 'clubs', rowId, field: 'name' }, null)
  const address = draftValue(editedCells, addressCell, club?.address ?? null)
  const isAddressPending = pendingFor.has(cardDraftKey(addressCell))

  return (
    <div className={styles.fields}>
      <RecordField
        label="Club name"
        table="clubs"
        rowId={rowId}
        field="name"
        value={club?.name ?? null}
        // It may be out of sight, far above the list in which a new club was chosen.
        autoFocus={isNewClub && !isNewCourseId(card.course.id) && !name}
      />
      <div className={styles.wide} data-tour="club-town">
        <TownPicker
          held={held}
          town={
            typeof townId === 'string'
              ? { id: townId, name: townDraft?.label ?? club?.city ?? '' }
              : null
          }
          onChange={town => {
            if (!town) return drop(cardDraftKey(townCell))
            const { id: value, name: label } = town
            const fromLabel = club?.city && { fromLabel: club.city }
            setDraft({ ...townCell, value, label, ...fromLabel }, club?.cityId ?? null)
          }}
          position={position}
        />
        {isNewClub && !townId && region && isElsewhere && (
          <p className={styles.pending}>Pick a town, too: without one, {region} is not kept.</p>
        )}
        {waitingTown && (
          <p className={styles.pending}>
            {waitingTown.valueLabel || 'A corrected town'} not published
          </p>
        )}
      </div>
      <div className={styles.wide}>
        <AddressLookup
          label={
            <>
              Address
              {isAddressPending && <span className={styles.pending}>not published</span>}
            </>
          }
          value={typeof address === 'string' ? address : ''}
          onChange={value => setDraft({ ...addressCell, value }, club?.address ?? null)}
          near={position}
        />
      </div>
    </div>
  )
}
