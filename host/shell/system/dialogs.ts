import { EOL, homedir } from 'node:os'
import { join } from 'node:path'
import { type ProgramEnd, runProgram } from '../../processes/run-program'
import type { DialogOptions, OpenFilesOptions } from '../desktop-shell'
import { showWindowsDialog } from './windows-dialog'

/**
 * The system's own dialogs, shown by the program each system brings for it.
 * Texts go in as arguments or environment variables, never as script source.
 */
export interface SystemDialogs {
  chooseFolder(options: DialogOptions): Promise<string | null>
  chooseFiles(options: OpenFilesOptions): Promise<string[]>
  chooseSavePath(options: { title: string; defaultName: string }): Promise<string | null>
}

let openDialogs = new AbortController()

/** As a player's cancel would: they belong to a window that is gone. */
export function closeDialogs(): void {
  openDialogs.abort()
  openDialogs = new AbortController()
}

function showDialog(
  program: string,
  args: string[],
  environment: Record<string, string> = {},
): Promise<ProgramEnd> {
  return runProgram(program, args, { environment, signal: openDialogs.signal })
}

/**
 * A cancelled dialog ends with a failure code and prints nothing. Names may hold line breaks, so only the answer
 * of a dialog for several files is taken apart.
 */
function chosen({ code, output }: ProgramEnd, separator?: string): string[] {
  if (code !== 0) return []
  const answer = output.endsWith(EOL) ? output.slice(0, -EOL.length) : output
  const paths = separator ? answer.split(separator) : [answer]
  return paths.filter(path => path !== '')
}
const first = (paths: string[]) => paths[0] ?? null

/** Systems whose folder dialog shows a single text get both in it. */
const heading = ({ title, message }: DialogOptions) => (message ? `${title}\n${message}` : title)

const noDialogs = 'No file dialog can be shown: please install zenity or kdialog, then try again.'

/** No path has two slashes in a row. */
const betweenPaths = '//'

async function linuxDialog(
  zenity: string[],
  kdialog: string[],
  several = false,
): Promise<string[]> {
  const shown = await showDialog('zenity', zenity)
  if (shown.how !== 'not started') return chosen(shown, several ? betweenPaths : undefined)
  const other = await showDialog('kdialog', kdialog)
  if (other.how === 'not started') throw new Error(noDialogs)
  return chosen(other, several ? EOL : undefined)
}

const linux: SystemDialogs = {
  async chooseFolder({ title, startIn = homedir() }) {
    return first(
      await linuxDialog(
        ['--file-selection', '--directory', `--title=${title}`, `--filename=${startIn}/`],
        ['--title', title, '--getexistingdirectory', startIn],
      ),
    )
  },
  async chooseFiles({ title, startIn = homedir(), several, filter }) {
    // These dialogs hide DEM.TIF from a filter for tif.
    const patterns = filter.extensions
      .flatMap(extension => [`*.${extension}`, `*.${extension.toUpperCase()}`])
      .join(' ')
    return linuxDialog(
      [
        '--file-selection',
        `--title=${title}`,
        `--file-filter=${filter.name} | ${patterns}`,
        ...(several ? ['--multiple', `--separator=${betweenPaths}`] : []),
        `--filename=${startIn}/`,
      ],
      [
        '--title',
        title,
        ...(several ? ['--multiple', '--separate-output'] : []),
        '--getopenfilename',
        startIn,
        `${filter.name} (${patterns})`,
      ],
      several,
    )
  },
  async chooseSavePath({ title, defaultName }) {
    const proposed = join(homedir(), defaultName)
    return first(
      await linuxDialog(
        [
          '--file-selection',
          '--save',
          '--confirm-overwrite',
          `--title=${title}`,
          `--filename=${proposed}`,
        ],
        ['--title', title, '--getsavefilename', proposed],
      ),
    )
  },
}

const windowsDialog = async (script: string, values: Record<string, string>) =>
  chosen(await showWindowsDialog(script, values, openDialogs.signal), EOL)

const windows: SystemDialogs = {
  async chooseFolder(options) {
    return first(
      await windowsDialog(
        '$d = New-Object Windows.Forms.FolderBrowserDialog; $d.Description = $env:DIALOG_TITLE; ' +
          '$d.SelectedPath = $env:DIALOG_START; ' +
          "if ($d.ShowDialog($owner) -eq 'OK') { [Console]::WriteLine($d.SelectedPath) }",
        { DIALOG_TITLE: heading(options), DIALOG_START: options.startIn ?? '' },
      ),
    )
  },
  async chooseFiles({ title, startIn, several, filter }) {
    const patterns = filter.extensions.map(extension => `*.${extension}`).join(';')
    return windowsDialog(
      '$d = New-Object Windows.Forms.OpenFileDialog; $d.Title = $env:DIALOG_TITLE; ' +
        '$d.InitialDirectory = $env:DIALOG_START; $d.Filter = $env:DIALOG_FILTER; ' +
        '$d.Multiselect = [bool]$env:DIALOG_SEVERAL; ' +
        "if ($d.ShowDialog($owner) -eq 'OK') { $d.FileNames | ForEach-Object { [Console]::WriteLine($_) } }",
      {
        DIALOG_TITLE: title,
        DIALOG_START: startIn ?? '',
        DIALOG_FILTER: `${filter.name}|${patterns}`,
        DIALOG_SEVERAL: several ? '1' : '',
      },
    )
  },
  async chooseSavePath({ title, defaultName }) {
    return first(
      await windowsDialog(
        '$d = New-Object Windows.Forms.SaveFileDialog; $d.Title = $env:DIALOG_TITLE; ' +
          '$d.FileName = $env:DIALOG_NAME; ' +
          "if ($d.ShowDialog($owner) -eq 'OK') { [Console]::WriteLine($d.FileName) }",
        { DIALOG_TITLE: title, DIALOG_NAME: defaultName },
      ),
    )
  },
}

const appleScript = async (script: string[], args: string[], separator?: string) =>
  chosen(
    await showDialog('osascript', [
      ...['on run argv', ...script, 'end run'].flatMap(line => ['-e', line]),
      ...args,
    ]),
    separator,
  )

const mac: SystemDialogs = {
  async chooseFolder(options) {
    const picked = await appleScript(
      ['return POSIX path of (choose folder with prompt (item 1 of argv))'],
      [heading(options)],
    )
    return first(picked.map(path => path.replace(/(.)\/$/, '$1')))
  },
  async chooseFiles({ title, several, filter }) {
    return appleScript(
      [
        `set picked to choose file with prompt (item 1 of argv) of type (rest of argv)${several ? ' with multiple selections allowed' : ''}`,
        'if class of picked is not list then set picked to {picked}',
        'set found to ""',
        'repeat with one in picked',
        'set found to found & POSIX path of one & linefeed',
        'end repeat',
        'return found',
      ],
      [title, ...filter.extensions],
      EOL,
    )
  },
  async chooseSavePath({ title, defaultName }) {
    return first(
      await appleScript(
        [
          'return POSIX path of (choose file name with prompt (item 1 of argv) default name (item 2 of argv))',
        ],
        [title, defaultName],
      ),
    )
  },
}

export const systemDialogs: SystemDialogs =
  process.platform === 'win32' ? windows : process.platform === 'darwin' ? mac : linux
