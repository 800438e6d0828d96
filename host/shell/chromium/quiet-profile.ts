import { join } from 'node:path'
import { isPlainObject, type JsonRecord } from '../../../course/catalogs/json-value'
import { writeFileAtomically } from '../../files/atomic-write'
import { readJson } from '../../files/read-json'

/** What a browser offers to the people who use it as one, and a launcher's window must not. */
const unwanted = {
  credentials_enable_service: false,
  // The last one asks Google about the password of each sign-in.
  profile: { password_manager_enabled: false, password_manager_leak_detection: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
}

function merge(stored: JsonRecord, changes: JsonRecord): JsonRecord {
  const merged = { ...stored }
  for (const [name, value] of Object.entries(changes)) {
    const before = merged[name]
    merged[name] = isPlainObject(value) ? merge(isPlainObject(before) ? before : {}, value) : value
  }
  return merged
}

/** Turns off the browser's own bubbles, such as "Save password?", before it starts. */
export async function quietProfile(profile: string): Promise<void> {
  const path = join(profile, 'Default', 'Preferences')
  const stored = await readJson(path)
  const preferences = merge(isPlainObject(stored) ? stored : {}, unwanted)
  await writeFileAtomically(path, JSON.stringify(preferences), `${path}.launcher`)
}
