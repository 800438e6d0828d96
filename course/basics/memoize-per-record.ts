/**
 * Keeps the answer for each record while the other arguments stay the same. Only for records that are never
 * changed in place, as those of a course.
 */
export function memoizePerRecord<Key extends object, Args extends unknown[], Result>(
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
