/** Under which keys the page keeps what it knows of a design's conversion. */
export const bringQueryKeys = {
  // Keys in both groups begin with 'ue5-convert', so invalidating that single word reaches them by
  // prefix.
  allowance: (courseId: string) => ['ue5-convert', 'assets', courseId],
  record: (plugin: string) => ['ue5-convert', 'assets-record', plugin],
}

export const joinQueryKeys = {
  preview: (courseId: string, whole: boolean) => [
    'ue5-convert',
    'join',
    courseId,
    whole ? 'whole' : 'merge',
  ],
  converted: (courseId: string) => ['ue5-convert', 'converted', courseId],
  versions: (courseId: string) => ['ue5-convert', 'versions', courseId],
  realWorld: (courseId: string) => ['ue5-convert', 'real-world', courseId],
  // Extends the key of the versions, so invalidating a course's versions makes the maps of those
  // versions stale too.
  versionMap: (courseId: string, version: number) => [
    ...joinQueryKeys.versions(courseId),
    version,
    'preview',
    'map',
  ],
}
