import { useEffect, useMemo, useState } from 'react'
import { useGroundBlocks } from '../../courses/course-queries'
import { useDraft, useDraftSource } from '../../draft/use-draft'
import { getBridge } from '../../frame/bridge'
import { useStoreValue } from '../../frame/value-store'
import type { GameLinkProps } from '../../studio/guide/game-link'
import type { CourseMapEditor } from '../../studio/map/course-map-editor'
import { useCanopyOffset } from '../../studio/trees/planting/canopy-trees'
import { rockBox, useRocksQuery } from '../../studio/trees/stored/rocks-query'
import { useTreeAreas } from '../../studio/trees/stored/tree-areas-query'
import { outerLonLatBox } from '../../studio/trees/stored/tree-tiles'
import { EditInGameButton } from './edit-in-game-button'
import { createLiveGameLoop } from './live-game-loop'

/** Keeps a course in the studio and in the running game alike. Shows nothing without the desktop app. */
export default function GameLink(props: GameLinkProps) {
  return getBridge() && <OpenGameLink {...props} />
}

function OpenGameLink({ directoryId, course, onPreviewLookChange }: GameLinkProps) {
  const draft = useDraftSource()
  const [link] = useState(() => createLiveGameLoop(directoryId, draft.read))
  const { data: ground = null } = useGroundBlocks(directoryId, Boolean(course.doc))
  // Read by the link itself; here they only say that there is something to send.
  const [, align] = useDraft(({ slot, align }) => [slot('layout'), align] as const)
  const { data: canopy } = useCanopyOffset(directoryId, Boolean(align.canopy))
  const frame = course.doc?.frame
  const { data: stored } = useRocksQuery(
    directoryId,
    useMemo(() => frame && rockBox(frame), [frame]),
  )
  const { data: planted } = useTreeAreas(
    directoryId,
    useMemo(() => (frame ? outerLonLatBox(frame) : null), [frame]),
  )
  const rocks = stored?.rocks ?? null
  const treeAreas = planted?.areas ?? null
  const canopyLaid = canopy?.laid ?? null
  const isRead = useIsRead(course)
  useEffect(() => link.start(), [link])
  useEffect(() => link.update({ course, ground, rocks, treeAreas, canopyLaid, isRead }))
  useEffect(() => {
    onPreviewLookChange(link.previewLook)
    return () => onPreviewLookChange(null)
  }, [link, onPreviewLookChange])
  return (
    <EditInGameButton
      link={useStoreValue(link.state)}
      isReady={Boolean(course.shapes && course.stored)}
      refusal={useStoreValue(link.refusal)}
      open={link.open}
      cancel={link.cancel}
      dismiss={link.dismiss}
    />
  )
}

/**
 * False while the course is read again after a submit: the game would show some of it as it was before,
 * and what its player does to a new tree would find none.
 */
function useIsRead({ building, buildError }: CourseMapEditor): boolean {
  const isRead = useDraft(({ unreadSubmits }) => unreadSubmits.length === 0)
  return isRead && (!building || buildError !== undefined)
}
