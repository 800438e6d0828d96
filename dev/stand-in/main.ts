/** The stand-in server as a child process. It ends with the program that started it. */
import { takeInstanceLock } from '../../host/shell/instance-lock'
import { startStandIn } from './start'

const usualPort = 4000
const chosenPort = process.env.TESKGOLF_STAND_IN_PORT

try {
  const chosenFolder = process.env.TESKGOLF_STAND_IN_FOLDER
  // Another server may keep its world there.
  const isOwn = !chosenFolder || (await takeInstanceLock(chosenFolder, [], () => {}))
  const folder = isOwn ? chosenFolder : undefined
  const server = await startStandIn({ port: Number(chosenPort || usualPort), folder }).catch(
    error => {
      // Another checkout may hold the usual port; one that was asked for is meant.
      if (chosenPort || error.code !== 'EADDRINUSE') throw error
      return startStandIn({ port: 0, folder })
    },
  )
  // A start that only brings an open launcher forward never asks, and has no use for this.
  server.onFirstRequest(() => {
    console.error(
      `No server is configured (TESKGOLF_API_URL): using a stand-in at ${server.address}`,
    )
    console.error('Sign in with player@tesk.test and the password "teskgolf".')
    if (isOwn) return
    console.error(
      `${chosenFolder} belongs to a stand-in that is running. What is done with this one is forgotten.`,
    )
  })
  console.log(JSON.stringify({ address: server.address, environment: server.environment }))
  // While whoever started it goes on, so that the first page need not wait.
  setImmediate(server.prepare)
  // Pressed for the launcher, they reach this server too: it is needed for the launcher's last work.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, server.keep)
  process.stdin.resume()
  process.stdin.once('close', () => {
    server.keep()
    process.exit()
  })
} catch (error) {
  console.error(`The stand-in server could not start: ${error}`)
  process.exit(1)
}
