import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

test('what breaks in the page is reported, without the login of its player', async () => {
  let reports = ''
  const collector = createServer(async (request, response) => {
    let report = ''
    for await (const chunk of request) report += chunk
    reports += report
    response.writeHead(200, { 'Access-Control-Allow-Origin': '*' }).end('{}')
  })
  await new Promise<void>(resolve => collector.listen(0, '127.0.0.1', resolve))
  const { port } = collector.address() as AddressInfo
  const server = await startStandIn({ port: 0 })
  const { page, close } = await startLauncher({
    home: await newHome(),
    environment: {
      TESKGOLF_API_URL: server.address,
      TESKGOLF_CRASH_DSN: `http://${'a'.repeat(32)}@127.0.0.1:${port}/7`,
    },
  })
  try {
    await signIn(page)
    await page.getByRole('button', { name: 'Pia Player' }).waitFor()
    await page.evaluate(() => {
      setTimeout(() => {
        throw new Error('The green is gone')
      })
    })
    await expect.poll(() => reports).toContain('The green is gone')
    expect(reports).toContain('"id":"player-1"')
    expect(reports).not.toMatch(/stand-in-player-1|player@tesk\.test/)
  } finally {
    await close()
    await server.close()
    collector.close()
  }
})
