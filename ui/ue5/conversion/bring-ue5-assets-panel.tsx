/*
 * Lets a player start, follow, cancel and resume a run that brings UE5 meshes onto a converted
 * course. Without a bridge to the host it shows a hint and nothing else. With one, a run needs two
 * reads: the allowance from the server and the local versions of the project. A third, the stored
 * progress of the chosen version, changes what the buttons offer. useBringAssets holds the phase
 * and the outcome, and an export that the host is already doing is handed to a run by an effect,
 * without a click.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useState } from 'react'
import { assetsApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'
import { useHostJobs } from '../../frame/host-job'
import { ReadState } from '../../frame/read-state'
import { Button } from '../../kit/button'
import { Notice } from '../../kit/notice'
import { SelectField } from '../../kit/select-field'
import { HostWork, holdsEditor } from '../host-work'
import { localVersionsQuery } from '../ue5-queries'
import { BringProgress } from './bring-progress'
import { BringResult } from './bring-result'
import styles from './bring-ue5-assets-panel.module.css'
import { formatMegabytes } from './bring-words'
import { bringQueryKeys } from './conversion-queries'
import { type BringWay, useBringAssets } from './use-bring-assets'

type BringUe5AssetsPanelProps = {
  courseId: string
  /** The course as a build that its player published. */
  projectId?: string
}

/** Brings the meshes that a player placed in the editor onto the converted course. */
export function BringUe5AssetsPanel(props: BringUe5AssetsPanelProps) {
  // Checked before DesktopPanel is mounted, because its record query uses the bridge without
  // looking whether there is one.
  if (!getBridge()) {
    return (
      <p className={styles.panel}>
        Your own UE5 assets are brought over from the launcher on the PC with your Plotwright
        project.
      </p>
    )
  }
  // DesktopPanel is keyed by the course, so going to another course mounts a new one, and a
  // version chosen for the first isn't carried over.
  return (
    <section className={styles.panel} aria-labelledby="bring-assets">
      <h2 id="bring-assets">Bring your UE5 assets</h2>
      <p>
        Your own meshes in the UE5 course (props, buildings, Blueprints' meshes) come onto the
        runtime course where they stood, each one a custom asset you can move in the game's course
        editor. Your UE5 project isn't changed.
      </p>
      <DesktopPanel key={props.courseId} {...props} />
    </section>
  )
}

/**
 * A missing projectId becomes an empty string, which keeps the local versions from being queried
 * and shows the notice that the project isn't on this PC.
 */
function DesktopPanel({ courseId, projectId = '' }: BringUe5AssetsPanelProps) {
  const status = useQuery({
    queryKey: bringQueryKeys.allowance(courseId),
    queryFn: () => assetsApi.conversionStatus(courseId),
    staleTime: 30_000,
    meta: { quiet: true },
  })
  const { data: allowance } = status
  const local = useQuery({
    ...localVersionsQuery(projectId),
    enabled: projectId !== '',
    staleTime: 60_000,
  })
  // Newest first, so versions[0] is the default choice. toSorted makes a copy; sorting in place
  // would change the array that the query cache holds.
  const versions = local.data?.toSorted((a, b) => b.versionNumber - a.versionNumber) ?? []
  const [chosen, choose] = useState<string | null>(null)
  // A choice counts only while it is among the versions. If it is gone and versions 5 and 4 are
  // left, version 5 is used. Until the list is read, or when it is empty, plugin is undefined,
  // which disables both the record query and the run.
  const plugin = versions.find(version => version.plugin === chosen)?.plugin ?? versions[0]?.plugin
  const { data: record } = useQuery({
    queryKey: bringQueryKeys.record(plugin ?? ''),
    // The assertion on plugin holds because the query is disabled while plugin is undefined. The
    // plugin is also in the key, so choosing another version reads another record.
    queryFn: () => getBridge()!.readCustomAssetProgress(plugin!),
    enabled: plugin !== undefined,
    staleTime: 0,
  })
  const { phase, startedAt, outcome, isStopping, run, cancel } = useBringAssets(courseId)
  // TypeScript follows this constant back to its two checks, so start can hand plugin and
  // allowance to run without assertions.
  const canRun = allowance !== undefined && plugin !== undefined
  // Resume and Try again both call this without a way; Export again passes exportsAgain. While
  // either input is still missing, a call does nothing.
  const start = (way?: BringWay) => canRun && run(plugin, allowance, way)
  // Leaves the unfinished jobs that hold the editor. HostWork shows these, and the export to join
  // is looked for among them.
  const jobs = useHostJobs().filter(job => !job.hasEnded && holdsEditor(job))
  const exporting = jobs.find(({ kind }) => kind === 'assetExport')
  // Set once the allowance is there and the export's subject is the plugin of a listed version. An
  // export of some other project matches none of them and is left alone.
  const exported = allowance && versions.find(({ plugin }) => plugin === exporting?.subject)?.plugin
  // As an effect event it sees the latest allowance, run and exporting without these being
  // dependencies. Both assertions hold because exported has a value only when the allowance and
  // the export job exist. Choosing the plugin first makes the version field and the record follow
  // the export that is joined.
  const goOn = useEffectEvent((plugin: string) => {
    choose(plugin)
    void run(plugin, allowance!, { underWay: exporting! })
  })
  // Fires when exported changes, not on each render in which the same job is still listed, so one
  // export isn't joined over and over. When the job ends the value becomes undefined and nothing
  // is started.
  useEffect(() => {
    if (exported) goOn(exported)
  }, [exported])
  // An empty list means that the PC was asked and has no version. While the answer is under way
  // data is undefined, so the notice doesn't flash up.
  const isMissing = projectId === '' || local.data?.length === 0

  return (
    <>
      {!allowance && (
        <ReadState
          read={status}
          loading={null}
          failed="This conversion's allowance couldn't be read."
        />
      )}
      {allowance && (
        <p>
          {`This conversion's allowance: ${allowance.usage.count} of ${allowance.usage.maxCount} assets, ${formatMegabytes(allowance.usage.bytes)} of ${formatMegabytes(allowance.usage.maxBytes)}, ${allowance.placements.placed + allowance.placements.drafted} of ${allowance.placements.max} placed. It is apart from your own library.`}
        </p>
      )}
      {allowance?.draft && (
        <p>
          Joining the real course is your draft on it, so your assets go into that draft too: they
          go onto the course when you submit it.
        </p>
      )}
      {isMissing && (
        <Notice>
          This course's UE5 project isn't on this PC: bring its assets from the PC that has it.
        </Notice>
      )}
      {versions.length > 1 && (
        <div className={styles.choice} title="The copy of your UE5 course whose actors come across">
          <span>Bring them from</span>
          <SelectField
            aria-label="Bring them from"
            isSearchable={false}
            disabled={phase !== null}
            value={plugin}
            options={versions.map(({ plugin, versionNumber }) => ({
              value: plugin,
              label: `Version ${versionNumber} (${plugin})`,
            }))}
            onChange={choose}
          />
        </div>
      )}
      {phase ? (
        <>
          <BringProgress phase={phase} startedAt={startedAt} />
          <Button
            title="Stop after the step under way; run it again to pick up from there"
            disabled={isStopping}
            onClick={cancel}
          >
            Cancel
          </Button>
        </>
      ) : (
        <>
          <HostWork jobs={jobs} />
          <div className={styles.buttons}>
            <Button
              variant="primary"
              title={
                record
                  ? 'Pick up bringing your UE5 assets where it stopped'
                  : 'Export your UE5 actors and bring them onto the runtime course'
              }
              disabled={!canRun}
              onClick={() => start()}
            >
              {record ? 'Resume bringing your assets' : 'Bring your UE5 assets'}
            </Button>
            {record && (
              <Button
                title="Export from your UE5 project again (after changing it), then bring what isn't on the course yet"
                disabled={!canRun}
                onClick={() => start({ exportsAgain: true })}
              >
                Export again
              </Button>
            )}
          </div>
        </>
      )}
      {outcome && 'failure' in outcome && (
        <Notice tone="danger">
          {`It stopped: ${outcome.failure}`}
          <Button
            title="Run it again: what was already uploaded and placed stays, and it picks up from where it stopped"
            onClick={() => start()}
          >
            Try again
          </Button>
        </Notice>
      )}
      {outcome && 'result' in outcome && <BringResult result={outcome.result} />}
    </>
  )
}
