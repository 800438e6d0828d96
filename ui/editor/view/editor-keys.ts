/** The editor's keyboard. What each key does stands in `editorCommands`. */
import type { Point } from '../../../course/geometry/point'
import { isBehindDialog } from '../../frame/is-behind-dialog'
import { isFieldKeyEvent } from '../../frame/is-field-key-event'
import { editorCommands } from '../editor-commands'
import type { EditorSession } from '../editor-session'

/** Nudges that follow each other faster are taken back together. */
export const nudgePauseMs = 600

const isArrow = (key: string) => key.startsWith('Arrow')

const commandOfKey = new Map(
  editorCommands.flatMap(command => command.keys.map(key => [key, command])),
)

/** What a press may be listed as among a command's keys, the most exact first. */
function namesOf({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): string[] {
  const name = key.length === 1 ? key.toUpperCase() : key
  const isCtrl = ctrlKey || metaKey
  // Those with Ctrl or Alt are the browser's, which goes back a page for one.
  if (isArrow(key) && (isCtrl || altKey)) return []
  if (isCtrl) return [...(shiftKey ? [`Ctrl+Shift+${name}`] : []), `Ctrl+${name}`, name]
  return shiftKey ? [`Shift+${name}`, name] : [name]
}

/** The handler for key presses anywhere in the window. */
export function editorKeys(
  session: EditorSession,
  metresPerPixel: () => number,
  onNudge: () => void,
) {
  const { dispatch, getState } = session.editor
  let lastNudge = Number.NEGATIVE_INFINITY

  function nudge([x, y]: Point) {
    const metres = metresPerPixel()
    const now = performance.now()
    const coalesce = now - lastNudge < nudgePauseMs
    lastNudge = now
    dispatch({ type: 'NUDGE_SELECTION', deltaX: x * metres, deltaY: y * metres, coalesce })
    onNudge()
  }

  return (event: KeyboardEvent) => {
    if (event.defaultPrevented || isFieldKeyEvent(event) || isBehindDialog()) return
    const { key, shiftKey: isShift } = event
    const isCtrl = event.ctrlKey || event.metaKey
    // What is being dragged must not be taken away from under the pointer.
    const { dragTarget } = getState()
    if (dragTarget && dragTarget.type !== 'map') {
      // The browser would undo what was typed last instead, and leave the keys in that field.
      if (isCtrl && /^[zy]$/i.test(key)) event.preventDefault()
      return
    }
    for (const name of namesOf(event)) {
      const command = commandOfKey.get(name)
      if (!command) continue
      const isAvailable = command.isAvailable?.(session) ?? true
      // Ctrl+D would make a bookmark, also when there is nothing to duplicate.
      if (name.startsWith('Ctrl+') || (isAvailable && command.takesKey)) event.preventDefault()
      if (!isAvailable) continue
      command.run(session, { key, isCtrl, isShift, nudge })
      return
    }
  }
}

export const carriesNudgesOn = ({ key }: KeyboardEvent) => isArrow(key) || key === 'Shift'
