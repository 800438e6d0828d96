/** On Windows, such a name means a device, or a stream hidden behind another file. */
export const isReservedName = (name: string) =>
  /^(con|prn|aux|nul|com[\d¹²³]|lpt[\d¹²³])\s*(\.|$)|:/i.test(name)

/** Whether a text names one file or folder directly, so that an id cannot lead elsewhere. */
export function isFileNameComponent(text: string): boolean {
  return (
    text !== '' && text !== '.' && text !== '..' && !/[/\\\0]/.test(text) && !isReservedName(text)
  )
}
