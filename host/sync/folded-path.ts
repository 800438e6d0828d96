/** The same for paths that some disks take for one file. */
export const foldedPath = (path: string) => path.normalize('NFC').toLowerCase()
