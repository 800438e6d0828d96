import { runPowerShell } from '../../processes/powershell'
import type { ProgramEnd } from '../../processes/run-program'

/**
 * Windows hides the first window of a program that is started without a console, and opens those
 * of a program in the background behind the others. `$owner` is shown twice and lies above them
 * all, and so does a dialog that belongs to it.
 */
const setUp = [
  'Add-Type -AssemblyName System.Windows.Forms',
  '$owner = New-Object Windows.Forms.Form',
  "$owner.FormBorderStyle = 'None'",
  "$owner.StartPosition = 'CenterScreen'",
  '$owner.Width = 1',
  '$owner.Height = 1',
  '$owner.Opacity = 0',
  '$owner.ShowInTaskbar = $false',
  '$owner.TopMost = $true',
  '$owner.Show()',
  '$owner.Hide()',
  '$owner.Show()',
  '$owner.Activate()',
].join('; ')

/** Runs a PowerShell script that shows a dialog of `$owner`. */
export function showWindowsDialog(
  script: string,
  environment: Record<string, string>,
  signal?: AbortSignal,
): Promise<ProgramEnd> {
  return runPowerShell(`${setUp}; ${script}`, { environment, ...(signal && { signal }) })
}
