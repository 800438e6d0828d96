// Comes before each script, which an older Node may not even be able to read.
const { engines } = require('../package.json')

const needed = engines.node.replace('>=', '')
if (process.versions.node.localeCompare(needed, 'en', { numeric: true }) < 0) {
  console.error(
    `Tesk Golf needs Node ${needed} or newer, and this is ${process.version}.\n` +
      'Get it from https://nodejs.org/en/download, then run the command again.',
  )
  process.exit(1)
}
