import { useCallback, useState } from 'react'
import type { EditableCard } from '../../../server/types/directory-course'
import { useDraft } from '../../draft/use-draft'
import { Button } from '../../kit/button'
import { addTee } from './added-tees'
import { isNineHoleCard } from './record-cells'
import { TeeEditor } from './tee-editor'
import type { ListedTee } from './tee-list'

type Props = { card: EditableCard; tees: readonly ListedTee[]; lastHole: number; isNew: boolean }

/** A card for each set of tees. */
export function TeesSection({ card, tees, lastHole, isNew }: Props) {
  const draft = useDraft(({ addedRows, setAddedRows }) => ({
    addedRows,
    setAddedRows,
  }))
  const [ticked, setTicked] = useState<ReadonlyMap<string, readonly string[]>>(new Map())
  const [begun, setBegun] = useState<string | null>(null)
  const forgetBegun = useCallback(() => setBegun(null), [])
  return (
    <>
      {tees.map(listed => (
        <TeeEditor
          key={listed.tee.id}
          listed={listed}
          tees={tees}
          ticked={ticked.get(listed.tee.id) ?? []}
          onTick={ids => setTicked(new Map(ticked).set(listed.tee.id, ids))}
          isNine={!isNew && isNineHoleCard(card)}
          hasBackNine={lastHole > 9}
          isBegun={listed.tee.id === begun}
          onNameFocused={forgetBegun}
        />
      ))}
      <div>
        <Button
          data-tour="tee-add"
          title="Add a tee this card does not list yet"
          onClick={() => setBegun(addTee(draft))}
        >
          Add a tee
        </Button>
      </div>
    </>
  )
}
