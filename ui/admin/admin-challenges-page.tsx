import { useLayoutEffect, useRef, useState } from 'react'
import { Page } from '../frame/page'
import { ChallengeEditor } from './challenges/challenge-editor'
import { useAdminChallenges } from './challenges/challenge-queries'
import { ChallengesPanel } from './challenges/challenges-panel'
import admin from './shared/admin.module.css'

export default function AdminChallengesPage() {
  const challenges = useAdminChallenges().data?.challenges ?? []
  // The id alone: publishing the challenge in its panel changes what the editor may send.
  const [edit, setEdit] = useState<{ id: string } | null>(null)
  const edited = challenges.find(({ id }) => id === edit?.id)
  const editor = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (!edit) return
    editor.current?.scrollIntoView({ block: 'start' })
    editor.current?.querySelector('input')?.focus({ preventScroll: true })
  }, [edit])

  return (
    <Page className={admin.page}>
      <ChallengesPanel onEdit={id => setEdit({ id })} />
      <div ref={editor}>
        <ChallengeEditor
          key={edited?.id ?? 'new'}
          challenge={edited}
          // Another challenge may be in the editor once a save is over.
          onDone={() => setEdit(now => (now?.id === edited?.id ? null : now))}
        />
      </div>
    </Page>
  )
}
