import { useContext, useEffect, useState } from 'react'
import { useGroundBlocks } from '../../draft/course-queries'
import { DraftContext, type DraftSource, useDraft } from '../../draft/use-draft'
import { getBridge } from '../../frame/bridge'
import { useStoreValue } from '../../frame/value-store'
import type { GameLinkProps } from '../../studio/guide/game-link'
import { EditInGameButton } from './edit-in-game-button'
import { createLiveLink } from './live-link'

/** Keeps a course in the studio and in the running game alike. Shows nothing without the desktop app. */
export default function GameLink(props: GameLinkProps) {
  const draft = useContext(DraftContext)
  return getBridge() && draft ? <OpenGameLink {...props} draft={draft} /> : null
}

function OpenGameLink({
  directoryId,
  course,
  onPreviewLookChange,
  draft,
}: GameLinkProps & { draft: DraftSource }) {
  const [link] = useState(() => createLiveLink(directoryId, draft.read))
  const { data: ground = null } = useGroundBlocks(directoryId, Boolean(course.doc))
  // Read by the link itself; here they only say that there is something to send.
  useDraft(({ slot, align }) => [slot('layout'), align.overlays])
  useEffect(() => link.start(), [link])
  useEffect(() => link.update({ course, ground }))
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
