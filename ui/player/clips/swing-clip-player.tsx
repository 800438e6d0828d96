import { useRef } from 'react'
import { Dialog } from '../../kit/dialog'
import { FilmControls } from './film-controls'
import type { ClipMedia } from './shot-clips'
import styles from './swing-clip-player.module.css'
import { SwingMarkButtons } from './swing-mark-buttons'
import { useFilm } from './use-film'
import { useMarkedPicture } from './use-marked-picture'
import { useSwingMarks } from './use-swing-marks'

const usualFps = 30

type SwingClipPlayerProps = ClipMedia & { title: string; onClose: () => void }

/** Its caller mounts a new one for each clip. */
export function SwingClipPlayer({ title, onClose, ...media }: SwingClipPlayerProps) {
  const video = useRef<HTMLVideoElement>(null)
  const canvas = useRef<HTMLCanvasElement>(null)
  const marks = useSwingMarks(media)
  const redraw = useMarkedPicture(video, canvas, marks)
  const film = useFilm(video, marks.track?.fps ?? usualFps, redraw)
  return (
    <Dialog
      open
      title={<span title={title}>{title}</span>}
      size="lg"
      focusBody
      closeTitle="Close the clip"
      className={styles.window}
      onClose={onClose}
    >
      <div className={styles.panel}>
        <video
          ref={video}
          src={media.videoUrl}
          autoPlay
          muted
          loop
          playsInline
          preload="auto"
          title="Tap to play or pause"
          onClick={film.toggle}
          {...film.events}
        />
        <canvas ref={canvas} />
        {film.hasFailed && <p className={styles.failure}>This clip can't be played.</p>}
      </div>
      <div className={styles.controls}>
        <FilmControls film={film} />
        <SwingMarkButtons marks={marks} />
      </div>
    </Dialog>
  )
}
