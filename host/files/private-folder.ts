/** How folders are made for what belongs to one player. On Linux, homes are often open to other users. */
export const privateFolderOptions = { recursive: true, mode: 0o700 } as const
