import { memo, useDeferredValue } from 'react'
import type { LogIdKey, LogLine } from '../../../server/types/telemetry'
import { isTesting, levelTone, lineTime } from './log-search'
import styles from './logs.module.css'

export type LineActions = {
  showAround: (time: string) => void
  showId: (key: LogIdKey, id: string) => void
  showJob: (job: string) => void
}

const lineIds = [
  { key: 'sessionId', mark: 's', title: 'This session only' },
  { key: 'installId', mark: 'i', title: 'This machine' },
  { key: 'matchId', mark: 'm', title: 'This match' },
] as const

const firstScreen = 100

type Props = { lines: readonly LogLine[]; actions: LineActions }

/**
 * Up to 2,000 lines. The first screen is there at once and the rest follows; none of
 * them is drawn again for a key typed in the form, nor laid out off screen.
 */
export const LogLines = memo(function LogLines({ lines, actions }: Props) {
  const followed = useDeferredValue<Props['lines'] | null>(lines, null)
  const drawn = followed === lines ? lines : lines.slice(0, firstScreen)
  return (
    <table aria-label="Log lines" className={styles.lines}>
      <tbody>
        {drawn.map((line, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines carry no id, and each search brings its own
          <Line key={index} line={line} actions={actions} />
        ))}
      </tbody>
    </table>
  )
})

function Line({ line, actions }: { line: LogLine; actions: LineActions }) {
  const { time, app, job, channel, level, category, message } = line
  const tone = levelTone(level)
  return (
    <tr className={styles.line}>
      <td>
        <button
          type="button"
          className={styles.time}
          title="Show everything ±5 minutes around this line"
          onClick={() => actions.showAround(time)}
        >
          {lineTime(time)}
        </button>
      </td>
      <td className={styles.apps}>
        {app === 'jobs' && job ? (
          <button
            type="button"
            className={styles.chip}
            title="This job only"
            onClick={() => actions.showJob(job)}
          >
            {job}
          </button>
        ) : (
          <span className={styles.chip}>{app}</span>
        )}
        {isTesting(line) && (
          <span className={styles.testing} title="Not a player: a dev-channel or local build">
            {channel}
          </span>
        )}
      </td>
      <td data-tone={tone}>{level}</td>
      <td className={styles.category}>{category}</td>
      <td className={styles.message} data-tone={tone}>
        {message}
      </td>
      <td className={styles.ids}>
        {lineIds.map(({ key, mark, title }) => {
          const id = line[key]
          return (
            id && (
              <button
                key={key}
                type="button"
                className={styles.id}
                title={title}
                onClick={() => actions.showId(key, id)}
              >
                {mark}:{id.slice(0, 8)}
              </button>
            )
          )
        })}
      </td>
    </tr>
  )
}
