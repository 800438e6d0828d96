/**
 * A model is converted again for each change of a material. What took long the first time and does
 * not depend on the change is kept, as long as the converter runs.
 */
import type { ConverterPorts } from './converter-ports'

const memories = new WeakMap<ConverterPorts, Map<string, Promise<unknown>>>()
const memorySize = 100

export async function reuseOrMake<Made>(
  ports: ConverterPorts,
  of: Uint8Array,
  how: string,
  make: () => Made | Promise<Made>,
): Promise<Made> {
  const key = `${ports.contentKey(of)} ${how}`
  const memory = memories.get(ports) ?? new Map<string, Promise<unknown>>()
  memories.set(ports, memory)
  const known = memory.get(key) as Promise<Made> | undefined
  if (known) return known
  const making = Promise.resolve().then(make)
  memory.set(key, making)
  const [oldest] = memory.keys()
  if (memory.size > memorySize) memory.delete(oldest!)
  making.catch(() => memory.delete(key))
  return making
}

/** Of what is large, only the latest is kept. */
const latest = new WeakMap<ConverterPorts, { key: string; making: Promise<unknown> }>()

export async function reuseLatestOrMake<Made>(
  ports: ConverterPorts,
  of: Uint8Array[],
  how: string,
  make: () => Promise<Made>,
): Promise<Made> {
  const contents = of.map(bytes => ports.contentKey(bytes))
  const key = [...contents, how].join()
  const known = latest.get(ports)
  if (known?.key === key) return known.making as Promise<Made>
  const making = make()
  latest.set(ports, { key, making })
  making.catch(() => latest.delete(ports))
  return making
}
