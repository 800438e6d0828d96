import { parseLocaleNumber } from '../../locale-number'

const number = String.raw`\d+(?:[.,]\d+)?`
const metres = new RegExp(`^(-?${number})\\s*(?:m|metres?|meters?)?$`)
const feetAndInches = new RegExp(
  `^(${number})\\s*(?:'|ft|feet|foot)\\s*(?:(${number})\\s*(?:"|''|in|inch|inches))?$`,
)
const firstOfList = new RegExp(`^(${number});`)

/** Metres from a map height such as "12,5 m", `6' 2"` or "10;12". */
export function parseOsmHeight(text: string): number | undefined {
  const value = text.trim().toLowerCase()
  const inMetres = metres.exec(value)
  if (inMetres) return parseLocaleNumber(inMetres[1]!)
  const imperial = feetAndInches.exec(value)
  if (imperial) {
    return parseLocaleNumber(imperial[1]!) * 0.3048 + parseLocaleNumber(imperial[2] ?? '0') * 0.0254
  }
  const list = firstOfList.exec(value)
  return list ? parseLocaleNumber(list[1]!) : undefined
}
