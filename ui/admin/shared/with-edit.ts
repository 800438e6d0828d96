import { isSame } from '../../../course/basics/is-same'

/**
 * Adds an edit to those of a stored record. A value that is back as it is stored counts as no edit, so that a
 * colleague's change of it stays.
 */
export function withEdit<Form extends object>(
  edits: Partial<Form>,
  edit: Partial<Form>,
  stored: Form,
): Partial<Form> {
  const next = { ...edits, ...edit }
  for (const name of Object.keys(edit) as (keyof Form)[]) {
    if (isSame(next[name], stored[name])) delete next[name]
  }
  return next
}
