import { type ChildProcess, spawn } from 'node:child_process'

export interface ProgramResult {
  /** Nothing when the program isn't installed. */
  code: number | null
  output: string
  errors: string
  missing: boolean
}

/** Runs a small program of the system and gathers what it prints. */
export function runProgram(
  program: string,
  args: string[],
  environment: Record<string, string> = {},
  onStart?: (child: ChildProcess) => void,
): Promise<ProgramResult> {
  return new Promise(resolve => {
    const child = spawn(program, args, {
      env: { ...process.env, ...environment },
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
    })
    onStart?.(child)
    let output = ''
    let errors = ''
    child.stdout.setEncoding('utf8').on('data', text => {
      output += text
    })
    child.stderr.setEncoding('utf8').on('data', text => {
      errors += text
    })
    child.on('error', error =>
      resolve({ code: null, output: '', errors: error.message, missing: true }),
    )
    child.on('close', code => resolve({ code, output, errors, missing: false }))
  })
}
