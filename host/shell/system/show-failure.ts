import { startDetached } from './start-detached'
import { showWindowsDialog } from './windows-dialog'

const title = 'Tesk Golf'

/** The programs that can show a text, best first. */
function messagePrograms(text: string): [program: string, ...args: string[]][] {
  switch (process.platform) {
    case 'darwin': {
      const script = [
        'on run argv',
        'display alert (item 1 of argv) message (item 2 of argv)',
        'end run',
      ]
      return [['osascript', ...script.flatMap(line => ['-e', line]), title, text]]
    }
    default:
      return [
        ['zenity', '--error', '--no-markup', `--title=${title}`, `--text=${text}`],
        ['kdialog', '--title', title, '--error', text],
        ['notify-send', '--urgency=critical', title, text],
      ]
  }
}

/** Tells a person at the screen why there is no window. On Windows it waits until that is read. */
export async function showFailure(text: string): Promise<void> {
  if (process.platform === 'win32') {
    // Not detached: PowerShell would end before it has read the script.
    await showWindowsDialog(
      "[Windows.Forms.MessageBox]::Show($owner, $env:MESSAGE_TEXT, $env:MESSAGE_TITLE, 'OK', 'Error')",
      { MESSAGE_TITLE: title, MESSAGE_TEXT: text },
    )
    return
  }
  for (const [program, ...args] of messagePrograms(text)) {
    const shown = await startDetached(program, args).then(
      () => true,
      () => false,
    )
    if (shown) return
  }
}
