/** How a course's name becomes the name of its plugin: plain letters and digits only. */

const folded = new Map(
  Object.entries({
    A: 'ÀÁÂÃÄÅ',
    AE: 'Æ',
    C: 'ÇĆČ',
    D: 'ÐĐ',
    E: 'ÈÉÊË',
    I: 'ÌÍÎÏ',
    L: 'Ł',
    N: 'ÑŃ',
    O: 'ÒÓÔÕÖØŐ',
    R: 'Ř',
    S: 'ŚŠ',
    TH: 'Þ',
    U: 'ÙÚÛÜŰ',
    Y: 'Ý',
    Z: 'ŹŻŽ',
    a: 'àáâãäå',
    ae: 'æ',
    c: 'çćč',
    d: 'ðđ',
    e: 'èéêë',
    i: 'ìíîï',
    l: 'ł',
    n: 'ñń',
    o: 'òóôõöøő',
    r: 'ř',
    s: 'śš',
    ss: 'ß',
    th: 'þ',
    u: 'ùúûüű',
    y: 'ýÿ',
    z: 'źżž',
  }).flatMap(([plain, letters]) => [...letters].map(letter => [letter, plain] as const)),
)

export function pluginNameFromCourse(courseName: string, courseId: string): string {
  let name = ''
  let startsWord = true
  for (const letter of courseName.trim()) {
    const plain = /^[A-Za-z0-9]$/.test(letter) ? letter : folded.get(letter)
    if (!plain) {
      startsWord = true
      continue
    }
    name += startsWord ? plain.charAt(0).toUpperCase() + plain.slice(1) : plain
    startsWord = false
  }
  const id = courseId.replaceAll('-', '').slice(0, 8).toUpperCase()
  return (name || 'Course') + (id && `_${id}`)
}

/** The folder that holds every version of a course's plugin. */
export function pluginFolderName(pluginName: string, courseName: string, courseId: string): string {
  return pluginName.replace(/_v\d+$/i, '') || pluginNameFromCourse(courseName, courseId)
}
