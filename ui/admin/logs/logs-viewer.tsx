import { useQuery } from '@tanstack/react-query'
import { useMemo, useRef, useState } from 'react'
import { useSearchParams } from 'react-router'
import { isSame } from '../../../course/basics/is-same'
import type { LogSearchReply } from '../../../server/types/telemetry'
import { telemetryApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { ownData } from '../../frame/use-read-page'
import { Button } from '../../kit/button'
import { FormInput } from '../../kit/form-input'
import { PageHeader } from '../../kit/page-header'
import admin from '../shared/admin.module.css'
import { Choice } from '../shared/choice'
import { type LineActions, LogLines } from './log-lines'
import {
  hoursOf,
  idFilterOf,
  isSearch,
  type LogParams,
  logApps,
  logIdKeys,
  logLevels,
  logSearchOf,
  logTesting,
  logWindows,
  minutesOf,
  mostLines,
  onlyId,
  withLogParams,
} from './log-search'
import styles from './logs.module.css'

const idOptions = logIdKeys.map(({ key, label }) => ({ value: key, label }))
const moment = (time: string) => new Date(time).toLocaleString()

export function LogsViewer() {
  const [params, setParams] = useSearchParams()
  const searched = { ...idFilterOf(params), text: params.get('text') ?? '' }
  const [typed, setTyped] = useState({ searched, form: searched })
  // What is typed stays until other lines are searched for, as "Back" does.
  if (!isSame(typed.searched, searched)) {
    // Without an id the address tells no kind of one.
    const { key } = searched.id ? searched : typed.form
    setTyped({ searched, form: { ...searched, key } })
  }
  const { form } = typed
  const type = (change: Partial<typeof form>) =>
    setTyped({ searched, form: { ...form, ...change } })
  // The window is measured from when the address was read, also when the search is repeated.
  const search = useMemo(() => logSearchOf(params), [params])
  const isOn = isSearch(params)
  const logs = useQuery({
    queryKey: ['admin', 'telemetry-logs', search],
    queryFn: () => telemetryApi.logs(search),
    enabled: isOn,
    staleTime: 30_000,
    // The lines stay until those of the changed search are there.
    placeholderData: last => last,
  })

  const found = isOn ? ownData(logs) : undefined

  const setLogParams = (changes: LogParams) => setParams(withLogParams(params, changes))

  // The lines are not drawn again because the address changed.
  const change = useRef(setLogParams)
  change.current = setLogParams
  const [actions] = useState<LineActions>(() => ({
    showAround: time => change.current({ around: time, minutes: '5' }),
    showId: (key, id) => change.current({ ...onlyId(key, id), around: '' }),
    showJob: job => change.current({ app: 'jobs', job }),
  }))

  function submit() {
    const wanted = withLogParams(params, {
      ...onlyId(form.key, form.id.trim()),
      text: form.text.trim(),
    })
    // The same address would start nothing.
    if (wanted.toString() === params.toString()) {
      if (isOn) void logs.refetch()
    } else setParams(wanted)
  }

  const around = params.get('around')
  return (
    <div className={styles.page}>
      <PageHeader
        title="Logs"
        description={
          <>
            Game, SHK and launcher logs from Axiom. Paste a Sentry event's{' '}
            <code>telemetry_session</code> or <code>install_id</code> tag, or open one from
            Insights.
          </>
        }
      />
      <form
        className={styles.form}
        aria-label="Search"
        onSubmit={event => {
          event.preventDefault()
          submit()
        }}
      >
        <div className={styles.select}>
          <Choice
            aria-label="Kind of id"
            value={form.key}
            options={idOptions}
            onChange={key => type({ key })}
          />
        </div>
        <FormInput
          aria-label="Id"
          className={styles.idInput}
          placeholder={form.key === 'shkDevice' ? 'Nova, GarminR10…' : 'id'}
          value={form.id}
          onChange={event => type({ id: event.target.value })}
        />
        <FormInput
          aria-label="Message"
          className={styles.textInput}
          placeholder="Message contains…"
          value={form.text}
          onChange={event => type({ text: event.target.value })}
        />
        <Button type="submit" variant="primary">
          Search
        </Button>
        <div className={styles.select}>
          <Choice
            aria-label="App"
            value={params.get('app') ?? ''}
            options={logApps}
            onChange={app => setLogParams({ app, job: '' })}
          />
        </div>
        <div className={styles.select}>
          <Choice
            aria-label="Level"
            value={search.minLevel}
            options={logLevels}
            onChange={minLevel => setLogParams({ minLevel })}
          />
        </div>
        <div className={styles.select}>
          <Choice
            aria-label="Builds"
            value={search.hideTesting ? 'hide' : ''}
            options={logTesting}
            onChange={testing => setLogParams({ testing })}
          />
        </div>
        {!around && !search.roundId && (
          <div className={styles.select}>
            <Choice
              aria-label="Window"
              value={String(hoursOf(params))}
              options={logWindows}
              onChange={hours => setLogParams({ hours })}
            />
          </div>
        )}
        {around && (
          <span className={styles.around}>
            ±{minutesOf(params)} min around {moment(around)}
            <Button
              size="sm"
              variant="quiet"
              onClick={() => setLogParams({ around: '', minutes: '' })}
            >
              clear
            </Button>
          </span>
        )}
      </form>

      {!isOn && (
        <p className={admin.muted}>
          Pick an app, or a round, match, session, install, course or launch monitor, to start.
        </p>
      )}
      {isOn && !found && <ReadState read={logs} failed="The logs couldn't be loaded." />}
      {found && (
        <>
          <p role="status" className={admin.muted}>
            {logs.isFetching && 'Loading… '}
            {foundText(found)}
          </p>
          <LogLines lines={found.lines} actions={actions} />
        </>
      )}
    </div>
  )
}

const foundText = ({ lines, start, end }: LogSearchReply) =>
  `${lines.length.toLocaleString()} lines, ${moment(start)} – ${moment(end)}${
    lines.length >= mostLines ? ' (newest shown; narrow it to see more)' : ''
  }`
