/**
 * A form after what was sent of it is saved: as the next one starts, with what was typed while the
 * save ran. All that was sent is gone, so that another press can't make the same record again.
 */
export function nextForm<Form extends object>(now: Form, sent: Form, next: Form): Form {
  const typed = Object.entries(now).filter(([name, value]) => value !== sent[name as keyof Form])
  return { ...next, ...Object.fromEntries(typed) }
}
