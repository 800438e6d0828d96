import { readFile } from 'node:fs/promises'
import { parseJson } from '../../course/catalogs/json-value'

/** What the file holds; undefined when there is none, or no JSON in it. */
export const readJson = (path: string): Promise<unknown> =>
  readFile(path, 'utf8').then(parseJson, () => undefined)
