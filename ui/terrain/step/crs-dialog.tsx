/*
 * Lets the player search for a coordinate reference system and hands the choice to `onChoose` when
 * it is confirmed. What is picked in the list stays in the dialog until then, and closing discards
 * it. `useCrsSearch` delays the requests and keeps the answers by their trimmed text. The same
 * store of answers tells the list whether its options belong to what is typed now, so that Enter
 * cannot pick a result of an earlier text.
 */
import { useEffect, useRef, useState } from 'react'
import AsyncSelect from 'react-select/async'
import type { CrsRecord } from '../../../bridge/types/terrain'
import { Button } from '../../kit/button'
import { Dialog } from '../../kit/dialog'
import { selectStyles } from '../../kit/select-field'
import type { SelectGroup, SelectOption } from '../../kit/select-options'
import { searchCrs } from '../generation/elevation-search'
import styles from './crs-dialog.module.css'

type CrsOption = SelectOption & { crs: CrsRecord }

/**
 * A record without an id gives an empty text, which the line on the current CRS filters out so
 * that the name stands alone.
 */
const crsName = ({ id }: CrsRecord) => (id ? `${id.authority}:${id.code}` : '')

/**
 * The source is set to 'user' whatever the search returned, marking the record as chosen by hand.
 */
export const crsOption = ({ id, name, unit }: CrsRecord): CrsOption => ({
  value: crsName({ id }),
  label: `${crsName({ id })} ${name}`,
  crs: { source: 'user', name, id, unit },
})

type Props = {
  open: boolean
  /** As chosen before. */
  crs: CrsRecord | null
  onChoose: (crs: CrsRecord) => void
  onClose: () => void
}

/** Says which coordinates a player's own files are in. */
export function CrsDialog({ open, crs, onChoose, onClose }: Props) {
  const [picked, setPicked] = useState<CrsOption | null>(null)
  const search = useCrsSearch()
  // Both buttons and the dialog's own closing come through here, so the next opening starts with
  // nothing picked.
  const close = () => {
    setPicked(null)
    onClose()
  }
  return (
    <Dialog
      open={open}
      title="Set Coordinate Reference System (CRS)"
      onClose={close}
      footer={
        <>
          <Button onClick={close}>Cancel</Button>
          <Button
            variant="primary"
            disabled={!picked}
            onClick={() => {
              // The choice is handed over before `close` clears it.
              if (picked) onChoose(picked.crs)
              close()
            }}
          >
            Set CRS
          </Button>
        </>
      }
    >
      <div className={styles.body}>
        <p>
          Only set this if the terrain job failed because it could not detect the CRS from your
          data. This applies to every data source in the list.
        </p>
        {crs && (
          <p>
            Current CRS: <strong>{[crsName(crs), crs.name].filter(Boolean).join(' ')}</strong>
          </p>
        )}
        <label htmlFor="crs-search">CRS Search</label>
        <AsyncSelect<CrsOption, false, SelectGroup<CrsOption>>
          inputId="crs-search"
          autoFocus
          isClearable
          loadOptions={search.load}
          // Until its answer is there, the list is still that of the text before.
          filterOption={(_, typed) => search.isAnswered(typed)}
          value={picked}
          onChange={setPicked}
          placeholder="EPSG:6344"
          noOptionsMessage={({ inputValue }) =>
            inputValue.trim() ? 'No CRS matches found.' : 'Type to search (e.g. EPSG:6344)'
          }
          classNamePrefix="form-select"
          menuPortalTarget={document.body}
          styles={selectStyles('md', 'field')}
        />
      </div>
    </Dialog>
  )
}

const waitMs = 300

/** Asks once the typing has paused, and again only for what found no answer. */
function useCrsSearch() {
  // Kept in a ref, because a new answer need not draw the dialog again; it lasts as long as the
  // component is mounted.
  const answers = useRef(new Map<string, CrsOption[]>())
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Unmounting stops a search that is still waiting to be sent.
  useEffect(() => () => clearTimeout(timer.current), [])
  const load = async (typed: string): Promise<CrsOption[]> => {
    // Runs before the check for empty text, so clearing the field also drops a waiting search.
    clearTimeout(timer.current)
    const text = typed.trim()
    if (!text) return []
    const known = answers.current.get(text)
    // An empty list is an answer too: a text without matches is not asked for again.
    if (known) return known
    // A cleared timer leaves its promise unresolved, so the earlier call stops here for good.
    // Typing '63' and then '6344' within 300 ms sends one request, for '6344'.
    await new Promise<void>(resolve => {
      timer.current = setTimeout(resolve, waitMs)
    })
    try {
      const found = (await searchCrs(text)).results.map(crsOption)
      answers.current.set(text, found)
      return found
    } catch {
      // A failed search looks like one without matches but is not stored, so the same text can be
      // asked for again.
      return []
    }
  }
  // Trims as `load` does; otherwise '6344 ' would not be found under '6344' and its options would
  // be hidden.
  return { load, isAnswered: (typed: string) => answers.current.has(typed.trim()) }
}
