import { startDetached } from './start-detached'

const title = 'Tesk Golf'

/** The programs that can show a text, best first. */
function messagePrograms(text: string): [program: string, ...args: string[]][] {
  switch (process.platform) {
    case 'win32': {
      const script =
        'Add-Type -AssemblyName System.Windows.Forms; ' +
        "[Windows.Forms.MessageBox]::Show($env:MESSAGE_TEXT, $env:MESSAGE_TITLE, 'OK', 'Error')"
      return [['powershell.exe', '-NoProfile', '-STA', '-NonInteractive', '-Command', script]]
    }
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

/** Tells a person at the screen why there is no window. The message outlives the launcher. */
export async function showFailure(text: string): Promise<void> {
  const env = { ...process.env, MESSAGE_TITLE: title, MESSAGE_TEXT: text }
  for (const [program, ...args] of messagePrograms(text)) {
    const shown = await startDetached(program, args, { env, windowsHide: true }).then(
      () => true,
      () => false,
    )
    if (shown) return
  }
}
