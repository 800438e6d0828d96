import { useEffect, useMemo, useState } from 'react'
import { keepText, keptText } from '../frame/kept-text'
import { DocumentSaving } from './document-saving'
import type { EditorSaving } from './editor-screen'
import type { EditorSession } from './editor-session'

const autosaveKey = 'plotwright-spline-autosave-enabled'
const autosaveEveryMs = 60_000

const readAutosave = () => (keptText(autosaveKey) ?? 'true') === 'true'

export function useDocumentSaving({ editor, inputs }: EditorSession, canSave: boolean) {
  const [shown, setShown] = useState<Pick<EditorSaving, 'isSaving' | 'error'>>({
    isSaving: false,
    error: null,
  })
  const [saving] = useState(
    () =>
      new DocumentSaving(editor, inputs.get, change => setShown(old => ({ ...old, ...change }))),
  )
  useEffect(() => saving.start(), [saving])

  const [autosave, setAutosave] = useState(readAutosave)
  useEffect(() => keepText(autosaveKey, String(autosave)), [autosave])
  useEffect(() => {
    if (!canSave || !autosave) return
    const timer = setInterval(() => void saving.save(), autosaveEveryMs)
    return () => clearInterval(timer)
  }, [saving, canSave, autosave])

  return useMemo(() => {
    const save = () => void saving.save({ force: true })
    return { saving, panel: { ...shown, save, autosave, setAutosave } satisfies EditorSaving }
  }, [saving, shown, autosave])
}
