/** The same text for all paths that some disks take for one file, such as `A.txt` and `a.txt`. */
export const foldedPath = (path: string) => path.normalize('NFC').toLowerCase()
