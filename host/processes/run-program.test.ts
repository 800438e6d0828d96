/*
 * Runs runProgram against real child processes, mostly Node itself with a script given on the
 * command line, so that streams, signals and process groups behave as they do in use. The cases
 * cover cutting output into lines, answering on standard input, stopping a whole process group,
 * and the ends in which a program never started or wrote too much.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { runProgram } from './run-program'

const run = (script: string, options?: Parameters<typeof runProgram>[2]) =>
  runProgram(process.execPath, ['-e', script], options)

const isAlive = (pid: number) => {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

test('both streams arrive by lines, however they are cut, and only their ends are kept', async () => {
  const lines: string[] = []
  const errorLines: string[] = []
  // "two" is cut after "tw", and the three bytes of the euro sign arrive as one and then two, so
  // decoding and line splitting must both carry a rest over to the next piece.
  const end = await run(
    `const { stdout, stderr } = process
     const euro = Buffer.from('€')
     stdout.write('one\\r\\ntw')
     setTimeout(() => { stdout.write('o\\n'); stdout.write(euro.subarray(0, 1)) }, 50)
     setTimeout(() => { stdout.write(euro.subarray(1)); stderr.write('oh\\n\\nno') }, 100)
     process.exitCode = 3`,
    { onLine: line => lines.push(line), onErrorLine: line => errorLines.push(line), keep: 2 },
  )
  expect(lines).toEqual(['one', 'two', '€'])
  expect(errorLines).toEqual(['oh', '', 'no'])
  // Here keep is 2: of "one\r\ntwo\n€" the last two characters are "\n€", and of "oh\n\nno" they
  // are "no". Lines lose their "\r", the kept text does not.
  expect(end).toEqual({ how: 'exited', code: 3, endedBy: null, output: '\n€', errors: 'no' })
})

test('a program can be answered on its standard input', async () => {
  let answer: (text: string) => void = () => {}
  const end = await run(
    `process.stdin.once('data', text => { console.log('heard ' + text); process.exit() })
     console.log('ready')`,
    {
      onStart: ({ write }) => {
        answer = write
      },
      // Only "ready" is answered; the line "heard you" comes through here too and must not trigger
      // another write.
      onLine: line => line === 'ready' && answer('you'),
    },
  )
  expect(end.output).toBe('ready\nheard you\n')
})

test.runIf(process.platform !== 'win32')(
  'a stop ends the program and what it has started, even what ignores the request',
  async () => {
    const stop = new AbortController()
    const pids: number[] = []
    // It prints its pid only after its SIGTERM handler is in place, so a stop triggered by that
    // line meets a program that is already deaf. Only the SIGKILL sent to the group can end it.
    const deaf = `process.on('SIGTERM', () => {}); console.log(process.pid); setInterval(() => {}, 1000)`
    const end = await run(
      `require('child_process').spawn(process.execPath, ['-e', ${JSON.stringify(deaf)}], { stdio: 'inherit' })
       console.log(process.pid)
       setInterval(() => {}, 1000)`,
      {
        signal: stop.signal,
        onLine: pid => {
          pids.push(Number(pid))
          if (pids.length === 2) stop.abort()
        },
      },
    )
    expect(end).toMatchObject({ how: 'stopped', code: null })
    // The run may resolve before the system has cleared away the killed grandchild, so both pids
    // are polled; a survivor would let the test time out.
    while (pids.some(isAlive)) await wait(20)
  },
)

test('nothing starts after a stop, and a flood or a missing program is told', async () => {
  let started = false
  const stopped = await run('', {
    signal: AbortSignal.abort(),
    onStart: () => {
      started = true
    },
  })
  expect([stopped.how, started]).toEqual(['stopped', false])
  const flood = await run(`setInterval(() => console.log('x'.repeat(1000)), 1)`, {
    outputLimit: 10_000,
  })
  // Each line is 1001 bytes, so the tenth brings the total to 10,010 and passes the limit of
  // 10,000. The script would never end by itself.
  expect(flood.how).toBe('wrote too much')
  expect(await runProgram('/no/such/program', [])).toMatchObject({
    how: 'not started',
    errors: expect.stringContaining('ENOENT'),
  })
})
