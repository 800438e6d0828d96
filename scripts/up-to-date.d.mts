export function buildIfChanged(
  name: string,
  results: RegExp,
  build: () => Promise<unknown>,
  folder?: string,
): Promise<void>
