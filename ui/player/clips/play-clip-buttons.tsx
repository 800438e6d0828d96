import { Button } from '../../kit/button'
import shared from '../shared/player.module.css'
import type { ShotClip } from './shot-clips'

type PlayClipButtonsProps = {
  clips: readonly ShotClip[] | undefined
  onPlay: (clip: ShotClip) => void
}

export function PlayClipButtons({ clips, onPlay }: PlayClipButtonsProps) {
  if (!clips || clips.length === 0) return '--'
  return (
    <span className={shared.buttons}>
      {clips.map(clip => (
        <Button
          key={clip.id}
          size="sm"
          title={`Play swing clip — ${clip.view}`}
          onClick={() => onPlay(clip)}
        >
          <PlaySign />
          {clip.label}
        </Button>
      ))}
    </span>
  )
}

export const PlaySign = () => (
  <svg viewBox="0 0 10 10" width="10" height="10" fill="currentColor" aria-hidden="true">
    <path d="M2 1v8l7-4z" />
  </svg>
)
