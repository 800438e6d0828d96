import type { UseQueryResult } from '@tanstack/react-query'
import { joinValues } from '../../frame/join-values'

type List<Data> = Pick<UseQueryResult<Data>, 'data' | 'refetch'>

/** What a write has made though its answer was lost: its list, read again, holds one more like it. */
export async function findNew<Data, Item extends { id: string }>(
  { data: known, refetch }: List<Data>,
  itemsOf: (data: Data) => readonly Item[] | undefined,
  isIt: (item: Item) => boolean,
): Promise<Item | undefined> {
  // All would look new.
  if (!known) return undefined
  const ids = new Set(itemsOf(known)?.map(({ id }) => id))
  const { data: now } = await refetch({ throwOnError: true })
  return now && itemsOf(now)?.find(item => !ids.has(item.id) && isIt(item))
}

/** The form of an edit, with what a colleague has changed of the same record since `before`. */
export async function withNews<Data, Item extends { id: string }, Form extends object>(
  { refetch }: List<Data>,
  itemsOf: (data: Data) => readonly Item[] | undefined,
  formOf: (item: Item) => Form,
  { id, form, before }: { id: string; form: Form; before: Form },
): Promise<Form> {
  const { data } = await refetch({ throwOnError: true })
  const now = data && itemsOf(data)?.find(item => item.id === id)
  return now ? joinValues(form, before, formOf(now)) : form
}
