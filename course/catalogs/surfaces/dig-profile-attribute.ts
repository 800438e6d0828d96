/** Carries a shape's own dig profile through the course's drawing, where the game reads it. */
import { isPlainObject, parseJson } from '../json-value'
import { type DigProfile, digKindOf, digProfileDefaults, digProfileFields } from './dig-profile'

/** The attribute with its leading blank, or empty text when the profile adds nothing. */
export function digProfileAttribute(
  profile: Readonly<Partial<DigProfile>> | null | undefined,
  surface: string,
  escapeAttribute: (text: string) => string,
): string {
  const kind = digKindOf(surface)
  if (!profile || !kind) return ''
  const own = digProfileFields.flatMap(({ key, ueName }) => {
    const value = profile[key]
    return Number.isFinite(value) && value !== digProfileDefaults[kind][key]
      ? [[ueName, value] as const]
      : []
  })
  if (own.length === 0) return ''
  return ` data-dig-profile="${escapeAttribute(JSON.stringify(Object.fromEntries(own)))}"`
}

/** Reads the unescaped value of the attribute. */
export function readDigProfileAttribute(
  value: string | null | undefined,
  surface: string,
): DigProfile | undefined {
  const kind = digKindOf(surface)
  const members = parseJson(value)
  if (!kind || !isPlainObject(members)) return undefined
  const profile = { ...digProfileDefaults[kind] }
  let found = false
  for (const { key, ueName } of digProfileFields) {
    const member = members[ueName]
    if (typeof member !== 'number' || !Number.isFinite(member)) continue
    profile[key] = member
    found = true
  }
  return found ? profile : undefined
}
