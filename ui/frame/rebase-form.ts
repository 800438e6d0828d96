/**
 * Moves a form on from the record `before` to `next`: what was typed since stays, and all else is as in `next`.
 * After a save the form is for a new record, so that another press can't make the same one again.
 */
export function rebaseForm<Form extends object>(now: Form, before: Form, next: Form): Form {
  const typed = Object.entries(now).filter(([name, value]) => value !== before[name as keyof Form])
  return { ...next, ...Object.fromEntries(typed) }
}
