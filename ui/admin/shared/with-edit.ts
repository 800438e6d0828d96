import { isSame } from '../../frame/use-single-mutation'

/** One more edit of a stored record. What is back as it is stored is none, and a colleague's change of it stays. */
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
