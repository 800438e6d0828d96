import { useMemo, useState } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import type { HoleOrder } from '../../../course/draft/changes/draft-change'
import { ChangeGroupCollector, type ChangeItem } from '../../../course/draft/list/change-list'
import { withOrderReverted } from '../../../course/draft/merge/new-hole-numbers'
import type {
  CourseVersion,
  HistoryChange,
  PutBackResult,
} from '../../../server/types/course-history'
import { courseHistoryApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { Button } from '../../kit/button'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { ChangeListGroup, type TakeBackWords, useFoldState } from '../dialogs/change-list'
import type { StudioContext } from '../dialogs/studio-context'
import { useTakeBackFocus } from '../dialogs/use-take-back-focus'
import { useDraft } from '../use-draft'
import styles from './course-history-dialog.module.css'
import { historyChangeWords, toldTogether } from './history-change-words'
import { historyAuthorText, noChangesText, publishedText, versionTitle } from './history-labels'

const revertWords: TakeBackWords = {
  group: (label, count) =>
    count === 1 ? `Revert the change in ${label}` : `Revert all ${count} changes in ${label}`,
  row: (title, count) =>
    count === 1 ? `Revert ${title}'s change` : `Revert ${title}'s ${count} changes`,
  item: text => `Revert: ${text}`,
}

type Props = { version: CourseVersion; courseId: string; studio: StudioContext }

export function HistoryVersionRow({ version, courseId, studio }: Props) {
  const [isOpen, setOpen] = useState(false)
  const { source, publishedAt, changes, comment, otherCourse } = version
  return (
    <li className={styles.version}>
      <button
        type="button"
        className={styles.summary}
        aria-expanded={isOpen}
        title={isOpen ? "Fold this version's changes away" : 'Show every change in this version'}
        onClick={() => setOpen(!isOpen)}
      >
        <span aria-hidden="true">{isOpen ? '▾' : '▸'}</span>
        <span>
          <strong>
            {versionTitle(version)} · {historyAuthorText(version)}
            {source === 'revert' && ' · a revert'}
          </strong>
          <small>
            {publishedText(publishedAt)} · {countNoun(toldTogether(changes).length, 'change')}
          </small>
          {comment && <span>“{comment}”</span>}
          {otherCourse && (
            <small>
              Its changes to this course's club, made from another of the club's courses
            </small>
          )}
        </span>
      </button>
      {isOpen && <VersionChanges version={version} courseId={courseId} studio={studio} />}
    </li>
  )
}

type HistoryItem = ChangeItem & {
  /** What is changed. */
  thing: string
  changeIds: readonly string[]
}

/** Without the row that it stands in. */
const toldAlone = (thing: string, text: string) =>
  text.startsWith(thing) ? text : `${thing} · ${text}`

const isHoleOrder = ({ table, reverted }: HistoryChange) =>
  table === 'directory.hole_order' && !reverted

/** What the player is asked to confirm: some of the changes, or the whole version. */
type Request = readonly HistoryItem[] | 'version'

function VersionChanges({ version, courseId, studio }: Props) {
  const { changes, source, changesetId, otherCourse } = version
  const { namer, storedSources } = studio
  const { rowLabels, mapSources, rereadCourse, takeOut } = useDraft(draft => ({
    rowLabels: draft.rowLabels,
    mapSources: draft.mapSources,
    rereadCourse: draft.rereadCourse,
    takeOut: draft.takeOut,
  }))
  const { groups, revertible, texts } = useMemo(() => {
    const collector = new ChangeGroupCollector<HistoryItem>()
    const texts = new Map<string, string>()
    const revertible = new Set<string>()
    const sources = storedSources ?? mapSources
    for (const together of toldTogether(changes)) {
      const change = together[0]!
      const { id, reverted, table } = change
      const context = { namer, rowLabels, sources }
      const { group, row, text } = historyChangeWords(change, context, together)
      const changeIds = together.map(one => one.id)
      for (const changeId of changeIds) texts.set(changeId, toldAlone(row.title, text))
      if (source !== 'revert' && !reverted && table !== 'history.revert') revertible.add(id)
      const shown = reverted ? `${text} · reverted` : text
      collector.add(group, row, { id, thing: row.title, changeIds, text: shown })
    }
    return { groups: collector.list(), revertible, texts }
  }, [changes, source, namer, rowLabels, storedSources, mapSources])

  const [request, setRequest] = useState<Request | null>(null)
  const { mutate, data, error, isPending, reset } = useSingleMutation({
    mutationKey: ['versions', 'put-back', changesetId],
    toast: ['Changes', 'reverted', result => resultLines(result, texts).join(' ')],
    mutationFn: (asked: Request) =>
      asked === 'version'
        ? courseHistoryApi.putBackVersion(courseId, changesetId)
        : courseHistoryApi.putBackChanges(
            courseId,
            asked.flatMap(({ changeIds }) => changeIds),
          ),
    meta: { quiet: true },
    onSuccess({ refused }, asked) {
      const isReverted = ({ id }: { id: string }) =>
        (asked === 'version' || asked.some(({ changeIds }) => changeIds.includes(id))) &&
        !refused.some(({ changeId }) => changeId === id)
      const { after } = changes.find(one => isHoleOrder(one) && isReverted(one)) ?? {}
      if (after) takeOut(content => withOrderReverted(content, (after as HoleOrder).order))
    },
    onSettled() {
      setRequest(null)
      // Also after a failure: it may be reverted, and only the answer lost.
      void rereadCourse()
    },
  })
  const { list, remember } = useTakeBackFocus<HTMLElement>(groups)
  const ask = (asked: Request) => {
    remember()
    reset()
    setRequest(asked)
  }
  const { isOpen, toggle } = useFoldState()
  const lowerTitle = lowerTitleOf(version)
  const shownHere = otherCourse ? ' shown here' : ''
  return (
    <div className={styles.changes}>
      <section ref={list} aria-label={`Changes in ${lowerTitle}`}>
        {groups.length === 0 && <p>{noChangesText}</p>}
        {groups.map(group => (
          <ChangeListGroup
            key={group.id}
            group={group}
            isOpen={isOpen(group.id)}
            onToggle={toggle}
            isTakeable={({ id }) => revertible.has(id)}
            onTakeBack={ask}
            words={revertWords}
            busy={isPending}
          />
        ))}
      </section>
      {revertible.size > 0 && (
        <Button
          size="sm"
          title={`Revert every change in ${lowerTitle}${shownHere}, as a new version; what a later version changed stays`}
          disabled={isPending}
          onClick={() => ask('version')}
        >
          Revert this version
        </Button>
      )}
      {data && (
        <div role="status" className={styles.result}>
          {resultLines(data, texts).map(line => (
            <p key={line}>{line}</p>
          ))}
        </div>
      )}
      {error && (
        <p role="alert" className={styles.error}>
          Not reverted: {failureText(error, 'something went wrong')}
        </p>
      )}
      {request && (
        <ConfirmRevert
          request={request}
          version={version}
          busy={isPending}
          onConfirm={() => mutate(request)}
          onCancel={() => setRequest(null)}
        />
      )}
    </div>
  )
}

const lowerTitleOf = (version: CourseVersion) => versionTitle(version).replace('V', 'v')

function resultLines(
  { reverted, failed, refused }: PutBackResult,
  texts: ReadonlyMap<string, string>,
): string[] {
  return [
    ...(reverted > 0 ? [`${countNoun(reverted, 'change')} reverted, as a new version.`] : []),
    ...(failed > 0 ? [`${countNoun(failed, 'change')} couldn't be reverted.`] : []),
    ...new Set(
      refused.map(({ changeId, version, author }) => {
        const text = texts.get(changeId) ?? 'a change'
        return `Left as it is: ${text}. Version ${version} by ${author} changed it since.`
      }),
    ),
  ]
}

const listedItems = 8

type ConfirmProps = {
  request: Request
  version: CourseVersion
  busy: boolean
  onConfirm(): void
  onCancel(): void
}

function ConfirmRevert({ request, version, ...dialog }: ConfirmProps) {
  const title = lowerTitleOf(version)
  const laterChanges = 'What a later version changed since stays as it is.'
  if (request === 'version') {
    const here = version.otherCourse ? ' that is shown here' : ''
    return (
      <ConfirmDialog
        open
        destructive
        title={`Revert ${title}?`}
        confirmLabel={`Revert ${title}`}
        {...dialog}
      >
        Every change {historyAuthorText(version)} made in {title}
        {here} goes back as it was, as a new version under your name. {laterChanges}
        <p>This undoes the version; it doesn't bring it back.</p>
      </ConfirmDialog>
    )
  }
  const isOne = request.length === 1
  const rest = request.length - listedItems
  return (
    <ConfirmDialog
      open
      destructive
      title={isOne ? 'Revert this change?' : `Revert ${request.length} changes?`}
      confirmLabel="Revert"
      {...dialog}
    >
      <ul className={styles.asked}>
        {request.slice(0, listedItems).map(({ id, thing, text }) => (
          <li key={id}>{toldAlone(thing, text)}</li>
        ))}
        {rest > 0 && <li>and {countNoun(rest, 'more change')}</li>}
      </ul>
      <p>
        {isOne ? 'It goes' : 'They go'} back as before {title}, as a new version under your name.{' '}
        {laterChanges}
      </p>
    </ConfirmDialog>
  )
}
