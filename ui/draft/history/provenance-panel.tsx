import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import type { Provenance } from '../../../server/types/directory-course'
import { provenanceKey } from '../../courses/course-queries'
import { directoryApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { FoldedEntry } from './folded-entry'
import styles from './provenance-panel.module.css'

type Props = { directoryId: string; back?: string | null }

/** Where everything that the directory says of a course came from. */
export function ProvenancePanel({ directoryId, back = null }: Props) {
  const [isOpened, setOpened] = useState(false)
  const provenance = useQuery({
    queryKey: provenanceKey(directoryId, back),
    queryFn: () => directoryApi.getProvenance(directoryId, back),
    enabled: isOpened,
    staleTime: 300_000,
    meta: { quiet: true },
  })
  return (
    <FoldedEntry
      title={
        <>
          Directory entry & sources{' '}
          {/* biome-ignore lint/a11y/useKeyWithClickEvents: only the pointer folds by mistake */}
          <code className={styles.value} onClick={event => event.preventDefault()}>
            {directoryId}
          </code>
        </>
      }
      tooltip="Show where this course's record came from"
      onOpen={() => setOpened(true)}
    >
      {provenance.data ? (
        <Sources provenance={provenance.data} />
      ) : (
        <ReadState read={provenance} loading="loading…" failed="Could not load provenance." />
      )}
    </FoldedEntry>
  )
}

function Sources({ provenance }: { provenance: Provenance }) {
  const { course, club, osm, osmPlace, footprint, overrides, holes, tees, counts } = provenance
  const { tags: _tags, geometry: _geometry, ...outline } = osm ?? {}
  const nines = holes.nines.map(
    ({ name, position, mapped }) =>
      `${name} (${position === 1 ? 'front' : 'back'}, ${mapped}/9 mapped)`,
  )
  return (
    <>
      <Block title="directory.courses">
        <RecordRows record={course} />
      </Block>
      <Block title="directory.clubs — where the club half of the name comes from">
        <RecordRows record={club} />
      </Block>
      <Block title="osm polygon — where the routing and centre come from">
        <RecordRows record={osm && outline} />
      </Block>
      <Block title="osm place attribution — how the polygon got its city/region">
        <RecordRows record={osmPlace} />
      </Block>
      <Block title="footprint — the canvas terrain is built for">
        <RecordRows record={footprint} />
      </Block>
      <Block title={`overrides — hand corrections (${overrides.length})`}>
        {overrides.length === 0 && <p>none — nothing here was corrected by hand</p>}
        {overrides.map(override => (
          <div key={JSON.stringify(override)} className={styles.override}>
            <RecordRows record={override} />
          </div>
        ))}
      </Block>
      <Block title="holes">
        <ProvenanceRow label="total" value={holes.total} />
        <ProvenanceRow label="routingSource" value={holes.routingSources} />
        <ProvenanceRow label="selectedBy" value={holes.selectedBy} />
        <ProvenanceRow label="nines" value={nines.join(' · ')} />
        <ProvenanceRow label="parMismatches" value={holes.parMismatches} />
        <ProvenanceRow label="lengthMismatches" value={holes.lengthMismatches} />
      </Block>
      <Block title={`tees (${tees.length})`}>
        {tees.map(tee => (
          <ProvenanceRow
            key={`${tee.gender} ${tee.ord}`}
            label={`${tee.gender} #${tee.ord}`}
            value={teeText(tee)}
          />
        ))}
      </Block>
      <Block title="what points at this row">
        <RecordRows record={counts} />
      </Block>
    </>
  )
}

function teeText(tee: Provenance['tees'][number]): string {
  const { name, courseRating, slopeRating, totalYards, parTotal, source } = tee
  const rating = `rating ${courseRating ?? '?'}/${slopeRating ?? '?'}`
  return `${name} — ${rating}, ${totalYards ?? '?'} yd, par ${parTotal ?? '?'} (source: ${source})`
}

const Block = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={styles.block}>
    <h4>{title}</h4>
    {children}
  </section>
)

function RecordRows({ record }: { record: object | null }) {
  if (!record) return <p>none</p>
  return Object.entries(record).map(([key, value]) => (
    <ProvenanceRow key={key} label={key} value={value} />
  ))
}

export function ProvenanceRow({ label, value }: { label: string; value: unknown }) {
  if ((value ?? '') === '') return null
  return (
    <p className={styles.row}>
      <span>{label}</span>
      <span className={styles.value}>
        {typeof value === 'object' ? JSON.stringify(value) : String(value)}
      </span>
    </p>
  )
}
