/** For each field of a form: what it shows, and what an edit of it does. */
export const fieldsOf =
  <Form extends object>(form: Form, change: (part: Partial<Form>) => void) =>
  <Name extends keyof Form>(name: Name) => ({
    value: form[name],
    onChange(value: Form[Name]) {
      const part: Partial<Form> = {}
      part[name] = value
      change(part)
    },
  })
