/** The usual questions, as many as a list needs to be scrolled, searched and answered in a row. */
import { type Dice, diceOf } from '../../../course-rows/map-drawing'
import { people } from '../players/people'
import type { ToldConversation, ToldMessage } from './told-conversations'

type Topic = { subjects: string[]; openings: string[]; answer: string }

const topics: Topic[] = [
  {
    subjects: ['Black screen', 'Game stays black after the update', 'Crash at the first tee'],
    openings: [
      'The game crashed three times today, always on the first tee.',
      'After the update the screen stays black, but I can hear the course.',
      'Black screen since this morning. The launcher says everything is fine.',
    ],
    answer: 'please install the newest graphics driver and restart the machine. Does it help?',
  },
  {
    subjects: ['Launch monitor not found', 'R10 will not connect', 'Bluetooth trouble'],
    openings: [
      'My launch monitor does not connect since I moved the mat.',
      'The R10 blinks blue and the game does not see it.',
      'Bluetooth finds the fridge, but not my launch monitor.',
    ],
    answer:
      'please close the maker’s own app on your phone, then choose the monitor from the list again.',
  },
  {
    subjects: ['Shots are missing', 'Ghost shots while I tee up', 'Chips do not count'],
    openings: [
      'Every fifth chip is not picked up. Full shots are fine.',
      'I get ghost shots when I put the ball down.',
      'Two drives today were not registered, naturally the two good ones.',
    ],
    answer: 'how far behind the ball does the monitor stand? Two metres and a half work best.',
  },
  {
    subjects: ['My home course has a wrong green', 'A bunker too many', 'Fairway of the 4th'],
    openings: [
      'On my home course the green of the 11th is the one from before the rebuild.',
      'There is a bunker on the 2nd that was filled in years ago.',
      'The fairway on the 4th runs through our greenkeeper’s house.',
    ],
    answer: 'you can move it yourself: open the course in the launcher and choose "Edit".',
  },
  {
    subjects: ['Course cannot be built', 'No terrain for our island', 'When will my course come?'],
    openings: [
      'The course guide says there is no elevation data for our valley.',
      'Our island is flat in the game. It is not flat at all.',
      'The list says "not playable" next to my course. Can I help?',
    ],
    answer: 'your course is on our list. Do you know who measures the ground in your country?',
  },
  {
    subjects: ['Cannot sign in', 'Password mail', 'Confirmation link has expired'],
    openings: [
      'I cannot log in on my second machine with the same password.',
      'The link to confirm my address says it has expired.',
      'I asked for a password reset and nothing came.',
    ],
    answer: 'a new mail is on its way. The link in it works for an hour.',
  },
  {
    subjects: ['Online round dropped', 'Disconnected on 17', 'Friends cannot join'],
    openings: [
      'We lost connection on the 17th, I was two up.',
      'My friend dropped out of our online round and could not come back.',
      'Nobody can join when I host. It works the other way round.',
    ],
    answer: 'your score is kept. Could the one who hosts try a cable instead of wireless?',
  },
  {
    subjects: ['Low fps in the rain', 'Stutter when the ball lands', 'Slow on my laptop'],
    openings: [
      'Fps halve as soon as it rains.',
      'The picture stutters each time a ball lands in the trees.',
      'Too slow on my laptop, about twenty frames.',
    ],
    answer: 'please set the overall quality one step lower and tell me what you get then.',
  },
  {
    subjects: ['Score was rejected', 'Not on the leaderboard', 'Which division am I in?'],
    openings: [
      'My tournament score was rejected and I do not understand the reason.',
      'I finished my round an hour ago and am not on the leaderboard.',
      'My handicap dropped during the tournament. Do I change the division?',
    ],
    answer: 'the round has been looked at again and counts now.',
  },
  {
    subjects: ['An idea', 'A wish for the range', 'Could you add dogs?'],
    openings: [
      'Could the range have a target that moves?',
      'I would like to play in the evening light with long shadows.',
      'Our club allows dogs. Could mine sit by the bag?',
    ],
    answer: 'we like the idea and have written it down. No promise of when.',
  },
]

const details = [
  'I have restarted everything twice.',
  'It worked until last week.',
  'A friend with the same set has no trouble.',
  'We play again on Saturday, so a quick answer would be lovely.',
  'I can send a film if that helps.',
  'Otherwise I am very happy with the game.',
  'My son says it is my swing.',
  '',
]

const thanks = ['That was it, thank you!', 'Works again. Cheers.', 'Perfect, thanks a lot.']
const followUps = [
  'I tried that, and it is the same as before.',
  'A little better, but not gone.',
  'Sorry for the late reply. No change here.',
]

const versions: Record<string, string[]> = {
  launcher: ['0.1.0', '0.0.9'],
  game: ['1.4.0', '1.3.0', '1.2.2'],
}
const platforms = ['Windows 11', 'Windows 11', 'Windows 10', 'macOS 15', 'Linux']

export function everydayMail(count: number): ToldConversation[] {
  const dice = diceOf(14)
  return Array.from({ length: count }, (_, index) => {
    // The newest days bring what still waits; old questions are settled.
    const hoursAgo = 3 + (index / count) ** 2 * 4000 + dice.between(0, 4)
    return conversation(dice, dice.pick(topics), hoursAgo)
  })
}

function conversation(dice: Dice, topic: Topic, hoursAgo: number): ToldConversation {
  const source = dice.pick(['web', 'launcher', 'game', 'game', 'email'] as const)
  const person = dice.pick(people)
  const hasAccount = dice.chance(0.8)
  const opening: ToldMessage = {
    from: 'player',
    hoursAgo,
    body: `${dice.pick(topic.openings)} ${dice.pick(details)}`.trim(),
    ...(source === 'email' && { byEmail: true }),
    ...(dice.chance(0.15) && { attachments: [['screenshot.png', 240_000 + hoursAgo * 900]] }),
  }
  const [first] = person.displayName.split(' ')
  const answer: ToldMessage = {
    from: 'support',
    hoursAgo: hoursAgo * 0.8,
    body: `Hi ${first},\n\n${topic.answer}\n\nAda from Tesk Golf`,
  }
  const reply = (choices: string[]): ToldMessage => ({
    from: 'player',
    hoursAgo: hoursAgo * 0.7,
    body: dice.pick(choices),
  })
  const isOld = hoursAgo > 400
  const isAnswered = isOld || dice.chance(0.45)
  const status = !isAnswered ? 'open' : isOld ? 'closed' : 'waitingOnPlayer'
  const isBack = status === 'waitingOnPlayer' && dice.chance(0.3)
  return {
    subject: dice.pick(topic.subjects),
    status: isBack ? 'open' : status,
    source,
    ...(hasAccount ? { userId: person.id } : { name: person.displayName }),
    ...(versions[source] && { app: [dice.pick(versions[source]), dice.pick(platforms)] }),
    messages: [
      opening,
      ...(isAnswered ? [answer] : []),
      ...(isBack ? [reply(followUps)] : []),
      ...(status === 'closed' && dice.chance(0.5) ? [reply(thanks)] : []),
    ],
  }
}
