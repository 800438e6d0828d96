/**
 * The few things beyond the language that every place running course code has:
 * pages, their workers and the host. Only the course build sees this file; the
 * others have the full types.
 */
declare class TextEncoder {
  encode(input?: string): Uint8Array<ArrayBuffer>
}
declare class TextDecoder {
  constructor(label?: string, options?: { fatal?: boolean; ignoreBOM?: boolean })
  decode(input?: ArrayBufferView | ArrayBuffer): string
}
declare function structuredClone<T>(value: T): T
declare function atob(data: string): string
declare function btoa(data: string): string
declare const console: Record<'log' | 'warn' | 'error', (...data: unknown[]) => void>
