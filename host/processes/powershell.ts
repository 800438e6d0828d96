import { type ProgramEnd, type ProgramOptions, runProgram } from './run-program'
import { windowsProgram } from './windows-program'

/**
 * Runs a PowerShell script. Texts go in as environment variables, never as its source, and come out
 * through `[Console]::WriteLine`: anything else may be broken to the width of a console.
 */
export function runPowerShell(script: string, options?: ProgramOptions): Promise<ProgramEnd> {
  // By itself it answers in the system's old code page.
  const inUtf8 = '[Console]::OutputEncoding = New-Object Text.UTF8Encoding'
  return runProgram(
    windowsProgram('System32/WindowsPowerShell/v1.0/powershell.exe'),
    ['-NoProfile', '-STA', '-NonInteractive', '-Command', `${inUtf8}; ${script}`],
    options,
  )
}
