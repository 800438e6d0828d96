import { expect, test, vi } from 'vitest'
import { createCourseLinks, parseCourseLink } from './course-links'

const id = '0A1B2C3D-0000-4000-8000-00000000000F'
const course = { kind: 'course', directoryCourseId: id.toLowerCase() }

test.each([
  [`teskgolf://course/${id}/`, true],
  [` TESKGOLF://COURSE/${id} `, true],
  [`teskgolf://course/${id}?`, false],
  [`teskgolf://course/${id}#top`, false],
  [`teskgolf://course:80/${id}`, false],
  [`teskgolf://me@course/${id}`, false],
  [`teskgolf://round/${id}`, false],
  [`teskgolf://course/${id}/holes`, false],
  [`teskgolf://course/${id.slice(1)}`, false],
  [`https://course/${id}`, false],
  ['teskgolf', false],
])('%s leads to a course: %s', (link, valid) => {
  expect(parseCourseLink(link)).toEqual(valid ? course : null)
})

test('a link is sent to open pages and held once; an invalid one changes nothing', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const sent: unknown[] = []
  const links = createCourseLinks(link => sent.push(link))
  links.deliverFromArguments(['--flag', `TeskGolf://course/${id}`])
  expect(links.deliverCourseLink('teskgolf://course/"none"')).toBe(false)
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('"teskgolf://course/\\"none\\""'))
  expect(sent).toEqual([course])
  expect([links.takeOpenLink(), links.takeOpenLink()]).toEqual([course, null])
})
