import { useQuery } from '@tanstack/react-query'
import { useCallback, useMemo, useState } from 'react'
import type { RoundDetail, RoundShot } from '../../../server/types/rounds'
import { refetchOfRound } from '../shared/round-queries'
import {
  type ClipFileReader,
  type ClipMedia,
  type ClipProvider,
  groupClipsByShot,
  resolveClipMedia,
  type ShotClip,
} from './shot-clips'
import { SwingClipPlayer } from './swing-clip-player'

/** Where a page of shots gets its clips. Without a provider it has none. */
export type ClipSources = {
  clipProvider?: ClipProvider
  readLocalTrack?: ClipFileReader
  readLocalDrawing?: ClipFileReader
}

/** The clips of a round's shots, and the player of the one that was chosen. */
export function useRoundClips(
  detail: RoundDetail,
  shots: readonly RoundShot[],
  { clipProvider, readLocalTrack, readLocalDrawing }: ClipSources,
  titleOf: (shot: RoundShot, view: string) => string,
) {
  const { data } = useQuery({
    queryKey: ['shotClips', detail.round.id],
    queryFn: () => clipProvider!(detail.round.id),
    enabled: !!clipProvider,
    staleTime: 30_000,
    refetchInterval: refetchOfRound(detail),
  })
  const clipsByShot = useMemo(() => groupClipsByShot(shots, data ?? []), [shots, data])
  const [chosen, choose] = useState<{ clip: ShotClip; shot: RoundShot; media: ClipMedia }>()
  const onPlayClip = useCallback(
    (clip: ShotClip, shot: RoundShot) => {
      const media = resolveClipMedia(clip, readLocalTrack, readLocalDrawing)
      if (media) choose({ clip, shot, media })
    },
    [readLocalTrack, readLocalDrawing],
  )
  return {
    clipsByShot,
    showClips: shots.some(({ id }) => clipsByShot.has(id)),
    onPlayClip,
    player: chosen && (
      <SwingClipPlayer
        key={chosen.clip.id}
        {...chosen.media}
        title={titleOf(chosen.shot, chosen.clip.view || 'Swing clip')}
        onClose={() => choose(undefined)}
      />
    ),
  }
}
