import { useLayoutEffect, useRef, useState } from 'react'
import { Page } from '../frame/page'
import { useUnsavedGuard } from '../frame/unsaved-changes'
import { PageHeader } from '../kit/page-header'
import { ChallengeEditor } from './challenges/challenge-editor'
import { useAdminChallenges } from './challenges/challenge-queries'
import { ChallengesPanel } from './challenges/challenges-panel'
import admin from './shared/admin.module.css'

export default function AdminChallengesPage() {
  const read = useAdminChallenges()
  const challenges = read.data?.challenges ?? []
  // The id alone: publishing the challenge in its panel changes what the editor may send.
  const [edit, setEdit] = useState<{ id: string } | null>(null)
  const edited = challenges.find(({ id }) => id === edit?.id)
  const { confirmLeave } = useUnsavedGuard()
  const editor = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (!edit) return
    editor.current?.scrollIntoView({ block: 'start' })
    editor.current?.querySelector('input')?.focus({ preventScroll: true })
  }, [edit])

  return (
    <Page className={admin.page}>
      <PageHeader
        title="Challenges"
        description="Players get unlimited runs and their best verified run is on the board. Publishing a challenge on a directory course pins its current runtime build, so everyone plays the same course until it closes. A draft is invisible to players. The rollover job finalizes a challenge six hours after it closes, with points when it has a tier."
      />
      <ChallengesPanel
        onEdit={async id => {
          if (id === edit?.id || (await confirmLeave())) setEdit({ id })
        }}
      />
      {/* The list would push it away under the hand. */}
      <div ref={editor} hidden={!read.isFetched}>
        <ChallengeEditor
          key={edit?.id ?? 'new'}
          challenge={edited}
          // Another challenge may be in the editor once a save is over.
          onDone={() => setEdit(now => (now?.id === edit?.id ? null : now))}
        />
      </div>
    </Page>
  )
}
