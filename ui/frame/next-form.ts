/**
 * A form once what it was `before` stands otherwise: what was typed since stays, and all else is as in `next`.
 * After a save that is how the next record starts, so that another press can't make the same one again.
 */
export function nextForm<Form extends object>(now: Form, before: Form, next: Form): Form {
  const typed = Object.entries(now).filter(([name, value]) => value !== before[name as keyof Form])
  return { ...next, ...Object.fromEntries(typed) }
}
