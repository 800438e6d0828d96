/*
 * Pins down how a setup is turned into a record and a summary. The cases cover a preset overriding
 * hidden fields, a round trip from stored setup to form and back, and the wording for each kind of
 * tee rule.
 */
import { expect, test } from 'vitest'
import { emptySetup, setupRecord, setupSummary, setupToForm } from './setup-form'

test('with a preset only the name counts, whatever the hidden fields hold', () => {
  // The same leftovers serve both checks: the preset drops the par3 tee and the stimp of 12, and
  // without a preset both are kept.
  const form = { ...emptySetup, name: ' Tour ', teeRule: 'par3' as const, greenStimp: 12 }
  expect(setupRecord({ ...form, presetId: 'tour' })).toEqual({
    name: 'Tour',
    presetId: 'tour',
    teeRule: 'furthest',
    teeTargetYards: null,
  })
  expect(setupRecord(form)).toEqual({ ...form, name: 'Tour' })
})

test('an edited setup keeps the fields this form does not know', () => {
  // windGusts has no input in the form and must come through, while the id must not.
  const stored = { ...emptySetup, id: 's1', name: 'Links', windGusts: true }
  expect(setupRecord(setupToForm(stored))).toEqual({
    ...emptySetup,
    name: 'Links',
    windGusts: true,
  })
})

test.each([
  [{ presetId: 'tourPro' }, 'The Tour Pro preset (furthest tee)'],
  [
    { greenStimp: 11.5, greenFirmness: 'veryFirm', gimmeRadius: 'threeFeet' },
    'furthest tee · stimp 11.5 · very firm greens · gimmes three feet',
  ],
  [{ teeRule: 'targetYards', teeTargetYards: 6400 }, 'tee near 6400 yd'],
  [{ teeRule: 'par3', greenStimp: null }, 'par 3 tee'],
] as const)('%o reads "%s"', (setup, text) => {
  expect(setupSummary({ ...emptySetup, ...setup })).toBe(text)
})
