/*
 * Shows the map of the course as it is now, or a saved version of its UE5 design that can replace
 * it. A query brings the list of versions, the picker stores a version number, and the version
 * found under that number decides which map is drawn. Choosing only previews; the write starts
 * with the replace button. Once it succeeds, the choice is cleared and onReplaced tells the
 * parent.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { directoryApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { ReadState } from '../../frame/read-state'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Notice } from '../../kit/notice'
import { SelectField } from '../../kit/select-field'
import { showToast } from '../../kit/toast'
import { joinQueryKeys } from './conversion-queries'
import styles from './convert-to-runtime-course.module.css'
import { DesignVersionMap } from './design-version-map'
import { designVersionLine } from './join-rules'

/**
 * Serves as the heading, as the picker's first option and as the label of the map, so the three
 * read alike.
 */
const asItIs = 'Your course as it is now'

/**
 * courseMap is drawn as given while no version is chosen. onReplaced is the parent's moment to
 * refresh it, since the write below lists nothing as stale.
 */
type DesignSectionProps = { courseId: string; courseMap: ReactNode; onReplaced: () => void }

/** The design that will be converted, or a saved version of it to go back to. */
export function DesignSection({ courseId, courseMap, onReplaced }: DesignSectionProps) {
  // The list counts as fresh for five minutes, so coming back to the section within that time can
  // use the cached answer.
  const read = useQuery({
    queryKey: joinQueryKeys.versions(courseId),
    queryFn: () => directoryApi.ue5Versions(courseId),
    staleTime: 5 * 60_000,
  })
  // Empty while the list loads or after it failed, which hides the picker but leaves the map of
  // the course in view.
  const versions = read.data?.versions ?? []
  const [isChoosing, setChoosing] = useState(false)
  // Null stands for the course as it is. The picker works with text, so version 3 goes out as '3'
  // and comes back through Number as 3, while the empty option comes back as null.
  const [chosen, choose] = useState<number | null>(null)
  // Looked up anew on each render: a number that the list doesn't hold gives undefined, and the
  // section then shows the course as it is.
  const version = versions.find(({ versionNumber }) => versionNumber === chosen)
  const replacement = useWrite({
    mutationKey: ['ue5-convert', 'start-from', courseId],
    // The version is handed over by mutate, so the toast in onSaved names the one that was sent
    // and doesn't depend on the picker's state.
    write: (version: number) => directoryApi.ue5StartFrom(courseId, version),
    stale: [],
    // Clearing both states brings courseMap back and closes the picker. None of this runs after a
    // failure, so the chosen version stays in view for another try.
    onSaved(version) {
      showToast(`Your course's map is version ${version} now`, 'success')
      choose(null)
      setChoosing(false)
      onReplaced()
    },
  })
  // Read from the version that was found, not from chosen, so the replace button only exists for a
  // version in the list. The check below is against undefined, so a version numbered 0 would count
  // too.
  const number = version?.versionNumber
  return (
    <section className={styles.section} aria-labelledby="convert-design">
      <h2 id="convert-design">1 · Your course</h2>
      <div className={styles.row}>
        <h3>{version ? designVersionLine(version) : asItIs}</h3>
        {versions.length > 0 &&
          (isChoosing ? (
            <div
              className={styles.choice}
              title="Show your course as it is now, or a saved version of your UE5 design"
            >
              <SelectField
                aria-label="Version of your design"
                isSearchable={false}
                disabled={replacement.isPending}
                value={chosen === null ? '' : String(chosen)}
                options={[
                  { value: '', label: asItIs },
                  ...versions.toReversed().map(version => ({
                    value: String(version.versionNumber),
                    label: designVersionLine(version),
                  })),
                ]}
                onChange={value => choose(value ? Number(value) : null)}
              />
            </div>
          ) : (
            <Button
              size="sm"
              title="Show the saved versions of your UE5 design, to use one instead"
              onClick={() => setChoosing(true)}
            >
              Use a different version
            </Button>
          ))}
      </div>
      {!read.data && (
        <ReadState
          read={read}
          loading={null}
          failed="The saved versions of your design couldn't be loaded."
        />
      )}
      {number === undefined ? (
        <section className={styles.courseMap} aria-label={asItIs}>
          {courseMap}
        </section>
      ) : (
        <>
          <DesignVersionMap courseId={courseId} version={number} />
          <div className={styles.row}>
            <Button
              variant="danger"
              title={`Replace your course's whole map with version ${number}`}
              disabled={replacement.isPending}
              onClick={() => replacement.mutate(number)}
            >
              {`Replace my course with version ${number}`}
            </Button>
            <p>{overwriteWarning(read.data?.changesSince ?? 0)}</p>
          </div>
        </>
      )}
      {replacement.isPending && <p role="status">Replacing your course's map…</p>}
      {replacement.error && (
        <Notice tone="danger">
          {failureText(replacement.error, "Your course's map couldn't be replaced")}
        </Notice>
      )}
    </section>
  )
}

/**
 * Builds the sentence beside the replace button. With 0 changes the middle part is dropped, 1
 * gives "and the 1 change made to it", and 4 gives "and the 4 changes made to it". The caller
 * passes 0 while it has no count.
 */
export function overwriteWarning(changesSince: number): string {
  // Is either empty or starts with a space, because it is put straight after the closing bracket
  // with the full stop right behind it.
  const changes =
    changesSince === 0
      ? ''
      : ` and the ${changesSince} change${changesSince === 1 ? '' : 's'} made to it since it was converted`
  return `This overwrites your course's whole map (its shapes, water, trees, tees and pins)${changes}. You can undo it from History.`
}
