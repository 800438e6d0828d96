export type SelectOption = {
  value: string
  label: string
  /** Further words that typing also finds. */
  searchText?: string
  /** Explains the option while the pointer rests on it. */
  hint?: string
  /** Shown, but not to be chosen. */
  isDisabled?: boolean
}

export type SelectGroup<Option = SelectOption> = { label: string; options: readonly Option[] }

/** Opens every group into its members, in order. */
export function flattenOptionGroups<Option extends object>(
  options: readonly (Option | SelectGroup<Option>)[],
): Option[] {
  return options.flatMap(entry => ('options' in entry ? [...entry.options] : [entry as Option]))
}
