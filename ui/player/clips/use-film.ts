import { type ComponentProps, type RefObject, useEffect, useEffectEvent, useState } from 'react'

export type Film = ReturnType<typeof useFilm>

/** Plays a film, by key too, and reports each picture that it comes to. */
export function useFilm(
  video: RefObject<HTMLVideoElement | null>,
  fps: number,
  onPicture: () => void,
) {
  const [isPlaying, setPlaying] = useState(false)
  const [rate, setRate] = useState(1)
  const [time, setTime] = useState(0)
  const [duration, setDuration] = useState(0)
  const [hasFailed, setFailed] = useState(false)

  const follow = () => {
    if (video.current) setTime(video.current.currentTime)
    onPicture()
  }
  const followFrame = useEffectEvent(follow)
  useEffect(() => {
    if (!isPlaying) return
    let next = requestAnimationFrame(function each() {
      followFrame()
      next = requestAnimationFrame(each)
    })
    return () => cancelAnimationFrame(next)
  }, [isPlaying])

  useEffect(() => {
    if (!video.current) return
    // Without the usual rate the next play would be at full speed.
    video.current.defaultPlaybackRate = rate
    video.current.playbackRate = rate
  }, [video, rate])

  const toggle = () => {
    const film = video.current
    if (!film) return
    if (film.paused) film.play().catch(() => {})
    else film.pause()
  }
  const moveTo = (seconds: number) => {
    if (!video.current) return
    video.current.currentTime = seconds
    follow()
  }

  const press = useEffectEvent((event: KeyboardEvent) => {
    const { key, target } = event
    const film = video.current
    // A button that has the focus is pressed by the space bar.
    const isPress = key === ' ' && target instanceof Element && target.closest('button')
    if (!film || isPress) return
    if (key === ' ') toggle()
    else if (key === 'ArrowLeft' || key === 'ArrowRight') {
      film.pause()
      const next = film.currentTime + (key === 'ArrowRight' ? 1 : -1) / fps
      moveTo(Math.min(Math.max(0, next), film.duration || 0))
    } else return
    event.preventDefault()
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press(event)
    document.addEventListener('keydown', listen)
    return () => document.removeEventListener('keydown', listen)
  }, [])

  const events: ComponentProps<'video'> = {
    onPlay: () => setPlaying(true),
    onPause: () => setPlaying(false),
    onError: () => setFailed(true),
    onTimeUpdate: follow,
    onSeeked: follow,
    onLoadedData: follow,
    onLoadedMetadata: follow,
    onDurationChange({ currentTarget: { duration } }) {
      setDuration(Number.isFinite(duration) ? duration : 0)
    },
  }
  return { isPlaying, rate, time, duration, hasFailed, toggle, moveTo, setRate, events }
}
