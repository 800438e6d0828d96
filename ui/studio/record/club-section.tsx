import { cardDraftKey, newClubRowId } from '../../../course/draft/card-draft-keys'
import type { EditableCard } from '../../../server/types/directory-course'
import { AddressLookup } from './address-lookup'
import { useCourseRecord } from './course-record-context'
import { RatingField } from './rating-field'
import styles from './record.module.css'
import { draftValue } from './record-cells'
import { TownPicker } from './town-picker'
import { type FoundPlace, usePlace } from './use-place'

type Props = { card: EditableCard; foundPlace: FoundPlace | null; isNew: boolean }

/** The club that the draft chose for the course. */
export function ClubSection({ card, foundPlace, isNew }: Props) {
  const { drafts } = useCourseRecord()
  const { id, clubId } = card.course
  const chosen = draftValue(drafts, { table: 'courses', rowId: id, field: 'clubId' }, clubId)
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
      <ClubFields
        // A new club starts blank.
        key={String(chosen)}
        card={card}
        foundPlace={foundPlace}
        isNewClub={isNewClub}
      />
    </section>
  )
}

function ClubFields({
  card,
  foundPlace,
  isNewClub,
}: {
  card: EditableCard
  foundPlace: FoundPlace | null
  isNewClub: boolean
}) {
  const { drafts, pendingFor, setDraft } = useCourseRecord()
  const club = isNewClub ? null : card.club
  const rowId = club?.id ?? newClubRowId
  const { place, onCountryChange, onStateChange } = usePlace(() => ({
    country: foundPlace?.country || card.club?.country || '',
    state: foundPlace ? foundPlace.state : (card.club?.state ?? ''),
  }))

  const townCell = { table: 'clubs', rowId, field: 'cityId' }
  const townDraft = drafts.get(cardDraftKey(townCell))
  const townId = townDraft ? townDraft.value : (club?.cityId ?? null)
  const waitingTown = pendingFor.get(cardDraftKey(townCell))

  const addressCell = { table: 'clubs', rowId, field: 'address' }
  const address = draftValue(drafts, addressCell, club?.address ?? null)
  const isAddressPending = pendingFor.has(cardDraftKey(addressCell))

  return (
    <div className={styles.fields}>
      <RatingField
        label="Club name"
        table="clubs"
        rowId={rowId}
        field="name"
        value={club?.name ?? null}
      />
      <div className={styles.wide} data-tour="club-town">
        <TownPicker
          country={place.country}
          state={place.state}
          onCountryChange={onCountryChange}
          onStateChange={onStateChange}
          city={townDraft?.label ?? club?.city ?? null}
          cityId={typeof townId === 'string' ? townId : null}
          onCityIdChange={(id, label) =>
            setDraft(
              { ...townCell, value: id, label, ...(club?.city && { fromLabel: club.city }) },
              club?.cityId ?? null,
            )
          }
          position={card.course.position}
        />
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
          near={card.course.position}
        />
      </div>
    </div>
  )
}
