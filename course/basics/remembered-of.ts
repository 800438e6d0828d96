/**
 * Answers again for a record that was asked about before, while the other arguments are the same.
 * For the records of a course, which are never changed in place.
 */
export function rememberedOf<Key extends object, Args extends unknown[], Result>(
  make: (record: Key, ...args: Args) => Result,
): (record: Key, ...args: Args) => Result {
  const answers = new WeakMap<Key, { args: Args; result: Result }>()
  return (record, ...args) => {
    const known = answers.get(record)
    if (known?.args.every((arg, index) => arg === args[index])) return known.result
    const result = make(record, ...args)
    answers.set(record, { args, result })
    return result
  }
}
