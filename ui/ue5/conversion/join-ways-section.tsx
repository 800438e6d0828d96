/*
 * Shows the real world around a course, lets the player pick what becomes of the course, and
 * carries that out. The preview query says whether there is a real course to join, which decides
 * the ways on offer; the choice in turn decides which preview is asked for. Once a way is picked
 * and its preview is there, the first section changes from the real world as it is to the course
 * after joining. The button hands the way to a write that looks for an earlier conversion before
 * it makes a new one, and the result goes to the parent through onConverted.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { JoinPreview } from '../../../server/types/directory-ue5'
import { directoryApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { ReadState } from '../../frame/read-state'
import { useUnfinishedWrite } from '../../frame/use-lasting-mutation'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Notice } from '../../kit/notice'
import { showToast } from '../../kit/toast'
import { joinQueryKeys } from './conversion-queries'
import styles from './convert-to-runtime-course.module.css'
import { JoinPreviewPanel } from './join-preview-panel'
import { type Way, waysFor } from './join-ways'
import { WorldMap } from './world-map'

/**
 * The id is that of the real course after joining, or the one the server returns for a course kept
 * on its own; kept tells the two apart.
 */
export type Converted = { id: string; kept: boolean }

const fresh = 5 * 60_000

type JoinWaysSectionProps = { courseId: string; onConverted: (converted: Converted) => void }

/** The real world where the course sits, and what is to become of the course there. */
export function JoinWaysSection({ courseId, onConverted }: JoinWaysSectionProps) {
  // The same key finds an unfinished write and starts a new one, so both must use this value. The
  // course id keeps the writes of different courses apart.
  const mutationKey = ['ue5-convert', 'convert', courseId]
  // A conversion still unfinished from before brings its way back as the choice. This counts on
  // the first render only; after that the player's clicks decide.
  const [chosen, choose] = useState(useUnfinishedWrite<Way>(mutationKey)?.variables ?? null)
  // True before anything is picked and for the fantasy way too, so moving between those and
  // "whole" asks for nothing new. Only "merge" has a preview of its own.
  const isWhole = chosen !== 'merge'
  // While the other way's preview loads, the last one stays on screen as a placeholder instead of
  // the section going blank.
  const join = useQuery({
    queryKey: joinQueryKeys.preview(courseId, isWhole),
    queryFn: () => directoryApi.ue5JoinPreview(courseId, null, isWhole),
    placeholderData: keepPreviousData,
    staleTime: fresh,
    meta: { quiet: true },
  })
  // The real world is the same whichever way is picked, so its key holds just the course and a
  // change of way does not read it again.
  const world = useQuery({
    queryKey: joinQueryKeys.realWorld(courseId),
    queryFn: async () => (await directoryApi.ue5RealWorldMap(courseId)).map,
    staleTime: fresh,
    meta: { quiet: true },
  })
  const { data: preview, isPlaceholderData } = join
  const into = preview?.into
  // Until the preview is there, into is undefined and only the fantasy way is on offer.
  const ways = waysFor(into)
  // Undefined when nothing is picked, and also when a restored "merge" or "whole" is not on offer
  // yet; the button stays disabled in both cases.
  const way = ways.find(one => one.way === chosen)

  // Converted again after a lost answer, it would go onto the real course twice.
  const findMade = async () => (await directoryApi.ue5Converted(courseId)).converted ?? undefined
  const conversion = useWrite({
    mutationKey,
    // The server is asked first, and a conversion it already knows becomes the result without a
    // second one being started.
    write: async (way: Way) => (await findMade()) ?? convert(courseId, way, into?.id),
    findMade,
    stale: [joinQueryKeys.converted(courseId)],
    onSaved(_way, converted) {
      showToast('Your course is converted', 'success')
      onConverted(converted)
    },
  })
  const isConverting = conversion.isPending
  // A join waits until the preview on screen belongs to the picked way. The fantasy way does not
  // depend on what joining would do, so a placeholder does not hold it up.
  const canConvert = way && !isConverting && (way.way === 'fantasy' || !isPlaceholderData)
  const joins = chosen === 'merge' || chosen === 'whole'
  return (
    <>
      <section className={styles.section} aria-labelledby="convert-world">
        <h2 id="convert-world">2 · The real world here</h2>
        {preview && into && joins && preview.map ? (
          <>
            <h3>{`${into.name} after you ${chosen === 'merge' ? 'merge into it' : 'add yours whole'}`}</h3>
            <JoinPreviewPanel
              preview={preview}
              busy={isConverting || isPlaceholderData}
              world={world.data ?? null}
            />
          </>
        ) : (
          <>
            <h3>
              {into ? `${into.name} in the real world now` : 'The real world at your course now'}
            </h3>
            {world.data ? (
              <WorldMap
                courseId={into?.id ?? courseId}
                world={world.data}
                layout={null}
                label="The real world here now"
              />
            ) : (
              <ReadState
                isWhole
                read={world}
                loading="Reading the real world at your course…"
                failed="The real world here couldn't be read"
              />
            )}
            {!preview ? (
              <ReadState
                read={join}
                loading={null}
                failed="What joining would do couldn't be read."
              />
            ) : (
              !into && <p>{whyAlone(preview)}</p>
            )}
          </>
        )}
      </section>
      <section className={styles.section} aria-labelledby="convert-ways">
        <h2 id="convert-ways">3 · What happens to it</h2>
        <div role="radiogroup" aria-labelledby="convert-ways" className={styles.ways}>
          {ways.map(({ way, label, does, pak }) => (
            <label key={way} className={styles.way} title={`${does} ${pak}`}>
              <input
                type="radio"
                name="conversion-way"
                checked={chosen === way}
                disabled={isConverting}
                onChange={() => choose(way)}
              />
              <span>
                <b>{label}</b>
                <span>{does}</span>
                {way === 'fantasy' ? <strong>{pak}</strong> : <span>{pak}</span>}
              </span>
            </label>
          ))}
        </div>
        <div className={styles.row}>
          <Button
            variant="primary"
            title={way ? `${way.does} ${way.pak}` : 'Pick one of the three ways first'}
            disabled={!canConvert}
            onClick={() => way && conversion.mutate(way.way)}
          >
            {way?.action ?? 'Pick one of the three'}
          </Button>
          {isConverting && <span role="status">Converting…</span>}
        </div>
        {conversion.error && (
          <Notice tone="danger">
            {failureText(conversion.error, "The course couldn't be converted")}
          </Notice>
        )}
      </section>
    </>
  )
}

/**
 * An empty reason counts as none and gives way to the general sentence.
 */
const whyAlone = ({ refused }: JoinPreview) =>
  `${refused || "It isn't a copy of a real course."} So it can only be its own fantasy course.`

/**
 * Both ways of joining use one call and differ in its last argument, which is true for "whole".
 */
async function convert(courseId: string, way: Way, into: string | undefined): Promise<Converted> {
  if (way === 'fantasy') return { id: (await directoryApi.ue5Keep(courseId)).id, kept: true }
  const joined = await directoryApi.ue5Join(courseId, into, way === 'whole')
  return { id: joined.into, kept: false }
}
