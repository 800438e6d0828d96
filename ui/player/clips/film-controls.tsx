import { Button } from '../../kit/button'
import { formatClipTime } from './clip-time'
import { PlaySign } from './play-clip-buttons'
import styles from './swing-clip-player.module.css'
import type { Film } from './use-film'

const speeds = [
  { rate: 1, label: '1×', title: 'Play at full speed' },
  { rate: 0.5, label: '½×', title: 'Play at half speed' },
  { rate: 0.25, label: '¼×', title: 'Play at a quarter speed' },
] as const

export function FilmControls({ film }: { film: Film }) {
  const { isPlaying, time, duration } = film
  return (
    <>
      <Button
        size="sm"
        aria-label={isPlaying ? 'Pause' : 'Play'}
        title={isPlaying ? 'Pause the clip' : 'Play the clip'}
        onClick={film.toggle}
      >
        {isPlaying ? <PauseSign /> : <PlaySign />}
      </Button>
      <input
        type="range"
        aria-label="Position in the clip"
        title="Drag to move through the swing"
        min={0}
        max={duration}
        step="any"
        value={Math.min(time, duration)}
        onChange={event => film.moveTo(event.target.valueAsNumber)}
      />
      <span className={styles.time}>
        {formatClipTime(time)} / {formatClipTime(duration)}
      </span>
      <fieldset className={styles.group} aria-label="Speed">
        {speeds.map(({ rate, label, title }) => (
          <Button
            key={rate}
            size="sm"
            title={title}
            aria-pressed={rate === film.rate}
            onClick={() => film.setRate(rate)}
          >
            {label}
          </Button>
        ))}
      </fieldset>
    </>
  )
}

const PauseSign = () => (
  <svg viewBox="0 0 10 10" width="10" height="10" fill="currentColor" aria-hidden="true">
    <path d="M1 1h3v8H1zM6 1h3v8H6z" />
  </svg>
)
