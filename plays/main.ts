/** One of the processes of `npm run plays`: plays at random for some minutes, or what it is given. */
import fc from 'fast-check'
import { playOfOne, playOfTwo } from './arbitrary-play'
import { play, playRound } from './play'
import { largeCourse } from './played-course'

const [given = '1', seed = '1', about = ''] = process.argv.slice(2)
const say = console.log
for (const how of ['log', 'info', 'warn'] as const) console[how] = () => {}

/** Faults that were told, by their first difference without its figures. */
const reported = new Set<unknown>()
const kindOf = ({ message }: Error) => message.split('\n')[0]!.replace(/"[^"]*"|\d+/g, '#')
process.on('message', kind => reported.add(kind))

async function playFor(minutes: number) {
  const end = performance.now() + minutes * 60_000
  const plays = fc.oneof(playOfOne, playOfTwo).filter(text => new RegExp(about).test(text))
  let [count, editedOn] = [0, 0]
  const property = fc.asyncProperty(plays, async text => {
    count++
    const fault = await play(text).then(
      isEditedOn => void (editedOn += Number(isEditedOn)),
      error => error,
    )
    if (fault && !reported.has(kindOf(fault))) throw fault
  })
  for (let turn = Number(seed); performance.now() < end; turn += 1000) {
    const interruptAfterTimeLimit = end - performance.now()
    const options = { seed: turn, numRuns: 1_000_000, interruptAfterTimeLimit }
    const { counterexample, errorInstance } = await fc.check(property, options)
    if (!counterexample) continue
    const fault = errorInstance as Error
    const text = `${fault.message}\n  npm run plays "${counterexample[0]}"`
    reported.add(kindOf(fault))
    process.send?.({ kind: kindOf(fault), text })
  }
  process.send?.({ count, editedOn })
}

if (Number(given)) await playFor(Number(given))
else if (given === 'round') {
  const faults = await playRound(largeCourse.id, Number(about) || 1)
  say(faults.join('\n') || 'Each gesture did what it says, and nothing else.')
} else {
  await play(given, (step, draft) => say(`${step}: ${draft.join('; ')}`))
  say('The course is what the studio showed.')
}
process.disconnect?.()
process.exitCode = 0
