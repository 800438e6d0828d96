/** The stand-in server as a child process. It ends with the program that started it. */
import { startStandIn } from './start'

const usualPort = 4000
const chosenPort = process.env.TESKGOLF_STAND_IN_PORT
const folder = process.env.TESKGOLF_STAND_IN_FOLDER

try {
  const server = await startStandIn({ port: Number(chosenPort || usualPort), folder }).catch(
    error => {
      // Another checkout may hold the usual port; one that was asked for is meant.
      if (chosenPort || error.code !== 'EADDRINUSE') throw error
      return startStandIn({ port: 0, folder })
    },
  )
  console.log(JSON.stringify({ address: server.address, environment: server.environment }))
  // While whoever started it goes on, so that the first page need not wait.
  setImmediate(server.prepare)
  process.stdin.resume()
  process.stdin.once('close', () => {
    server.keep()
    process.exit()
  })
} catch (error) {
  console.error(`The stand-in server could not start: ${error}`)
  process.exit(1)
}
