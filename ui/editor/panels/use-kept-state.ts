import { useState } from 'react'
import { useEditorScreen } from '../editor-screen'

/** As `useState`, but kept until the editor is left: panels come and go with the selection. */
export function useKeptState<Value>(name: string, initial: Value) {
  const { kept } = useEditorScreen()
  const [value, setValue] = useState(() => (kept.has(name) ? (kept.get(name) as Value) : initial))
  const set = (next: Value) => {
    kept.set(name, next)
    setValue(next)
  }
  return [value, set] as const
}
