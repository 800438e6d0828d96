import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { writeFileAtomically } from '../../files/atomic-write'

/** What a browser offers to the people who use it as one, and a launcher's window must not. */
const unwanted = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
}

type Preferences = Record<string, unknown>

const isRecord = (value: unknown): value is Preferences =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function merge(stored: Preferences, changes: Preferences): Preferences {
  const merged = { ...stored }
  for (const [name, value] of Object.entries(changes)) {
    const before = merged[name]
    merged[name] = isRecord(value) ? merge(isRecord(before) ? before : {}, value) : value
  }
  return merged
}

/** Turns off the browser's own bubbles, such as "Save password?", before it starts. */
export async function quietProfile(profile: string): Promise<void> {
  const path = join(profile, 'Default', 'Preferences')
  const stored: unknown = await readFile(path, 'utf8')
    .then(JSON.parse)
    .catch(() => ({}))
  const preferences = merge(isRecord(stored) ? stored : {}, unwanted)
  await writeFileAtomically(path, JSON.stringify(preferences), `${path}.launcher`)
}
