export function buildNodeProgram(
  entry: string,
  name: string,
  options?: { outDir?: string },
): Promise<unknown>
