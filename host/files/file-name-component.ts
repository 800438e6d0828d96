/** Whether a text names one file or folder directly, so that an id cannot lead elsewhere. */
export function isFileNameComponent(text: string): boolean {
  return text !== '' && text !== '.' && text !== '..' && !/[/\\\0]/.test(text)
}
