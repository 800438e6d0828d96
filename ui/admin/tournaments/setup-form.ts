/*
 * Converts a tournament setup between its stored form, its editable form and a one-line summary.
 * setupToForm strips the id for editing, setupRecord merges the edits back and applies the preset
 * rule, and setupSummary describes a record by that same rule.
 */
import type { TournamentSetup, TournamentSetupRecord } from '../../../server/types/tournaments'
import { humanizeValue } from '../../play/game-settings/game-settings'

export const teeRuleLabels = {
  furthest: 'Furthest tee',
  targetYards: 'Closest to a yardage',
  par3: 'Par 3 tee',
} as const satisfies Record<TournamentSetupRecord['teeRule'], string>

export const emptySetup: TournamentSetupRecord = {
  name: '',
  presetId: null,
  teeRule: 'furthest',
  teeTargetYards: null,
}

/**
 * What edits make of the stored setup, or of a new one. With a preset the hidden tee and settings don't
 * count, whatever they hold.
 */
export function setupRecord(
  edits: Partial<TournamentSetupRecord>,
  stored = emptySetup,
): TournamentSetupRecord {
  // Edits win over stored values, and a stored field that the edits don't mention survives.
  const form = { ...stored, ...edits } as TournamentSetupRecord
  // With a preset the base is emptySetup, so the tee falls back to furthest and a greenStimp of 12
  // isn't nulled but absent from the record.
  return {
    ...(form.presetId ? emptySetup : form),
    name: form.name.trim(),
    presetId: form.presetId,
  }
}

export const setupToForm = ({ id: _, ...form }: TournamentSetup): TournamentSetupRecord =>
  form as TournamentSetupRecord

const humanized = (value: unknown) => humanizeValue(String(value)).toLowerCase()

export function setupSummary(setup: TournamentSetupRecord): string {
  if (setup.presetId) return `The ${humanizeValue(setup.presetId)} preset (furthest tee)`
  const { teeRule, teeTargetYards, greenStimp, greenFirmness, gimmeRadius } = setup
  // Unset parts are null, undefined or empty and drop out before joining, so no stray separators
  // remain.
  return [
    teeRule === 'targetYards'
      ? `tee near ${teeTargetYards} yd`
      : (teeRuleLabels[teeRule] ?? teeRule).toLowerCase(),
    greenStimp && `stimp ${greenStimp}`,
    greenFirmness && `${humanized(greenFirmness)} greens`,
    gimmeRadius && `gimmes ${humanized(gimmeRadius)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
