// Comes before packaging, which copies the Node that it runs on. Players have the C and C++
// libraries that most of Node's own builds need, and may lack all others.
import { realpathSync } from 'node:fs'

const usual = {
  linux:
    /^linux-vdso|^(\/usr)?\/lib\d*\/(.+\/)?(ld-linux.*|lib(c|m|dl|rt|pthread|gcc_s|stdc\+\+))\.so/,
  darwin: /^\/(usr\/lib|System)\//,
  win32: /./,
}[process.platform]

/** @type {any} */
const report = process.report
report.excludeNetwork = true
const others = report
  .getReport()
  .sharedObjects.filter(path => !usual.test(path) && realpathSync(path) !== process.execPath)
if (others.length > 0) {
  console.error(
    `This Node needs libraries that players may lack: ${others.join(', ')}.\n` +
      'Nothing was packaged. Take Node 24 from https://nodejs.org/en/download for it.',
  )
  process.exit(1)
}
