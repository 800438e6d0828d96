/** The stand-in server as a child process. It ends with the program that started it. */
import { startStandIn } from './start'

const port = Number(process.env.TESKGOLF_STAND_IN_PORT || 4000)

try {
  const { address } = await startStandIn({ port })
  console.log(JSON.stringify({ address }))
  process.stdin.resume()
  process.stdin.once('close', () => process.exit())
} catch (error) {
  console.error(`The stand-in server could not start on port ${port}: ${error}`)
  process.exit(1)
}
