import { readFile } from 'node:fs/promises'

/** The lines of one of the system's own lists, each as its fields; none where there is no such list. */
export async function readTable(path: string, separator: string): Promise<string[][]> {
  const text = await readFile(path, 'utf8').catch(() => '')
  return text.split('\n').flatMap(line => (line === '' ? [] : [line.split(separator)]))
}
