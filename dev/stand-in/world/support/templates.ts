/** The replies that support keeps ready, and which of them a conversation's words point to. */
import type { ReplyTemplate } from '../../../../server/types/support'

type Row = [title: string, keywords: string[], paragraphs: string[]]

const rows: Row[] = [
  [
    'Black screen after the start',
    ['black screen', 'stays black', 'crash', 'graphics driver'],
    [
      'Sorry the game leaves you in the dark. Nearly always an old graphics driver is behind it.',
      'Please install the newest driver from the maker of your {graphics card}, restart the machine, and start the game from the launcher. If it stays black, press "Check for updates" at the foot of the launcher and tell me what it says.',
    ],
  ],
  [
    'Launch monitor will not connect',
    ['r10', 'garmin', 'launch monitor', 'bluetooth', 'not connect'],
    [
      'Let’s get your {device} talking to the game again.',
      '1. Close the maker’s own app on every phone and tablet; the monitor speaks to one at a time.\n2. Switch the monitor off for ten seconds.\n3. Open the launch monitor page in the game and choose it from the list.',
      'Does its light turn solid after the third step?',
    ],
  ],
  [
    'Shots are not picked up',
    ['not registered', 'misread', 'no shot', 'ghost shot', 'not picked up'],
    [
      'A shot that goes missing is annoying, most of all a good one.',
      'Please check that the monitor stands {distance} behind the ball, level, and pointed at the middle of your screen. A sticker on the ball helps with spin indoors.',
    ],
  ],
  [
    'A course does not look right',
    ['wrong green', 'green is', 'bunker', 'fairway', 'missing trees', 'my home course'],
    [
      'Thank you for the sharp eye. You can put this right yourself: open the course in the launcher, choose "Edit", and draw the {shape} where it belongs on the aerial picture.',
      'Once you publish, everybody plays the better version after the next build.',
    ],
  ],
  [
    'Course cannot be built',
    ['terrain', 'cannot be built', 'no elevation', 'not playable'],
    [
      'For this course we have no ground survey yet, and without one the game would be flat.',
      'If you know where {country} publishes its elevation data, the "Terrain" step of the course guide takes it. Otherwise I have put the course on our list.',
    ],
  ],
  [
    'Sign-in and confirmation mail',
    ['confirm', 'confirmation', 'password', 'sign in', 'log in', 'reset'],
    [
      'I have sent a new mail to the address you wrote from. Please look into the spam folder too; some providers sort it there.',
      'The link in it works for one hour.',
    ],
  ],
  [
    'Delete my account',
    ['delete my account', 'privacy', 'my data'],
    [
      'I can delete the account for you. Rounds, swing films and statistics go with it, and nobody can bring them back.',
      'Please write once more from the account’s own address, so that I know it is you.',
    ],
  ],
  [
    'Online rounds drop out',
    ['disconnect', 'online round', 'lag', 'lost connection', 'dropped'],
    [
      'Sorry about the broken round. The score up to hole {hole} is kept, and you find it on your "Stats" page.',
      'Whoever hosts should use a cable rather than wireless. May I look at the logs of your match?',
    ],
  ],
  [
    'Low frame rate',
    ['fps', 'stutter', 'slow', 'frame rate', 'lags'],
    [
      'Please set "Overall quality" one step lower in the game’s graphics settings and switch the upscaler to "Balanced"; that brings most.',
      'If it still stutters, tell me the card and the course and I will compare it with others.',
    ],
  ],
  [
    'Tournament score was refused',
    ['tournament', 'rejected', 'leaderboard', 'disqualified'],
    [
      'I have looked at your round. It was refused because {reason}.',
      'You may play the round again as long as the event is open.',
    ],
  ],
  [
    'Left-handed play',
    ['left-handed', 'lefty', 'left handed'],
    [
      'Set "Handedness" to "Left" on your profile page. The game then stands on the other side of the ball and mirrors the path of the club.',
    ],
  ],
  [
    'Thank you',
    ['love the game', 'great work', 'thank you so much'],
    ['That made my day. Thank you for writing, and many good rounds!'],
  ],
]

const signature = 'Ada from Tesk Golf'

export const seedTemplates = (): ReplyTemplate[] => [
  {
    id: 'template-received',
    title: 'Automated first reply',
    keywords: [],
    kind: 'acknowledgement',
    body: `Hi {name},\n\nthis is an automated reply: your message has arrived, and a person will read it. We usually answer within two days. Many questions are answered sooner by other players on our Discord.\n\n${signature}`,
  },
  ...rows.map(([title, keywords, paragraphs], index) => ({
    id: `template-${index + 1}`,
    title,
    keywords,
    kind: null,
    body: ['Hi {name},', ...paragraphs, signature].join('\n\n'),
  })),
]

/** The template whose keywords are met most often; the first of equals. */
export function suggestedTemplate(
  templates: ReplyTemplate[],
  words: string,
): ReplyTemplate | undefined {
  const text = words.toLowerCase()
  let best: { template?: ReplyTemplate; hits: number } = { hits: 0 }
  for (const template of templates) {
    const hits = template.keywords.reduce((sum, word) => sum + text.split(word).length - 1, 0)
    if (hits > best.hits) best = { template, hits }
  }
  return best.template
}
