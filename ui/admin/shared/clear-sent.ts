/** Empties a form after a save, but keeps what was typed while it ran. */
export function clearSent<Form extends object>(
  form: Form,
  sent: Partial<Form>,
  blank: Partial<Form>,
): Form {
  const left = Object.keys(blank) as (keyof Form)[]
  const cleared = left.filter(field => form[field] === sent[field])
  return { ...form, ...Object.fromEntries(cleared.map(field => [field, blank[field]])) }
}
