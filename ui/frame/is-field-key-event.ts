/** Inputs without text, which leave undo and redo to the page. */
const withoutText = new Set(['range', 'checkbox', 'radio', 'button', 'submit', 'color'])

/** Whether a key belongs to the field it was pressed in, and is no shortcut of the page. */
export function isFieldKeyEvent({ target, ctrlKey, metaKey, key }: KeyboardEvent): boolean {
  if (target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement) return true
  if (!(target instanceof HTMLInputElement)) return false
  const isUndoOrRedo = (ctrlKey || metaKey) && /^[zy]$/i.test(key)
  // A list of choices holds the focus in an input, which has text only while something is searched for.
  const isChosenFrom = target.getAttribute('role') === 'combobox' && target.value === ''
  return !(isUndoOrRedo && (withoutText.has(target.type) || target.readOnly || isChosenFrom))
}
