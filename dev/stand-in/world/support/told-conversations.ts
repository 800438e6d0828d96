/** Twenty conversations worth reading: every way to write in, and whatever can go wrong. */
import type { SupportDraft, SupportStatus, SupportThread } from '../../../../server/types/support'

export type ToldMessage = {
  from: 'player' | 'support' | 'automatic'
  hoursAgo: number
  body: string
  byEmail?: true
  emailError?: string
  attachments?: [name: string, sizeBytes: number][]
}

export type ToldConversation = {
  subject: string
  status: SupportStatus
  source: SupportThread['source']
  /** An account of this world; without one, only what the player gave. */
  userId?: string
  name?: string | null
  email?: string | null
  app?: [version: string, platform: string]
  draft?: SupportDraft
  messages: ToldMessage[]
}

const said = (
  from: ToldMessage['from'],
  hoursAgo: number,
  body: string,
  more: Partial<ToldMessage> = {},
): ToldMessage => ({ from, hoursAgo, body, ...more })

const received = (hoursAgo: number) =>
  said(
    'automatic',
    hoursAgo,
    'Hi,\n\nthis is an automated reply: your message has arrived, and a person will read it.\n\nAda from Tesk Golf',
  )

export const toldConversations: ToldConversation[] = [
  {
    subject: 'The game shows a black screen',
    status: 'open',
    source: 'launcher',
    userId: 'player-2',
    app: ['0.1.0', 'Linux'],
    messages: [
      said(
        'player',
        2,
        'Since yesterday the game stays black after the start. I hear the birds, and the menu clicks when I move over it, but there is nothing to see.',
        {
          attachments: [
            ['launcher.log', 48_211],
            ['black-screen.png', 1_845_322],
          ],
        },
      ),
    ],
  },
  {
    subject: 'R10 connects, then drops after every third shot',
    status: 'open',
    source: 'game',
    userId: 'player-1',
    app: ['1.4.0', 'Windows 11'],
    draft: {
      action: 'reply',
      template: 'Launch monitor will not connect',
      body: 'Hi Pia,\n\nthank you for counting the shots; that helps a lot. A monitor that drops in a steady rhythm is usually still paired with a phone that takes it back.\n\nPlease switch Bluetooth off on your phone for one round. Does the connection hold then?\n\nAda from Tesk Golf',
    },
    messages: [
      said(
        'player',
        76,
        'My R10 connects fine, but after every third shot the game says it has gone. I then have to pick it from the list again. Garmin’s own app holds the connection all evening.',
      ),
      received(76),
      said(
        'support',
        52,
        'Hi Pia,\n\nwhich version of its firmware does the monitor show, and is a phone nearby that knows it?\n\nAda from Tesk Golf',
      ),
      said(
        'player',
        5,
        'Firmware 4.70. My phone is in my bag, about three metres away. It is always the third shot, really. I kept a tally:\n\n- 7 iron: 3, 3, 3, 4\n- driver: 3, 3, 3\n- putter: never',
        { attachments: [['tally-of-drops.csv', 812]] },
      ),
    ],
  },
  {
    subject: 'Great Heath 7th: the green is ten metres too far left',
    status: 'open',
    source: 'launcher',
    userId: 'person-3',
    app: ['0.1.0', 'macOS 15'],
    messages: [
      said(
        'player',
        9,
        'I play Great Heath every Sunday, in wellingtons and in the game. On the 7th the green sits too far left and the bunker behind it is missing. I enclose a photo from the tee and the yardage book.',
        {
          attachments: [
            ['7th-from-the-tee.jpg', 3_982_104],
            ['yardage-book-p9.pdf', 611_020],
          ],
        },
      ),
    ],
  },
  {
    subject: '(no subject)',
    status: 'open',
    source: 'email',
    name: null,
    email: 'hq7731@post.example',
    messages: [said('player', 11, 'does it run on a tablet', { byEmail: true })],
  },
  {
    subject: 'Please change the address of my account',
    status: 'open',
    source: 'email',
    name: 'Bruno Salgado',
    email: 'bruno.new@post.example',
    messages: [
      said(
        'player',
        14,
        'Hello,\n\nI lost access to my old mailbox. Please set my account to this address and send me a new password.\n\nBruno',
        { byEmail: true },
      ),
    ],
  },
  {
    subject: 'Confirmation mail never arrives',
    status: 'open',
    source: 'web',
    userId: 'player-3',
    messages: [
      said('player', 30, 'I asked for the confirmation mail four times now. Spam folder is empty.'),
      said(
        'support',
        28,
        'Hi,\n\nI have sent a new mail to the address of your account.\n\nAda from Tesk Golf',
        {
          emailError: '550 5.2.2 The mailbox of new@tesk.test is full',
        },
      ),
      said('player', 16, 'Still nothing. Is it me?'),
    ],
  },
  {
    subject: 'Tournament round refused although I holed everything',
    status: 'open',
    source: 'game',
    userId: 'person-8',
    app: ['1.4.0', 'Windows 10'],
    messages: [
      said(
        'player',
        21,
        'My second round was rejected and I fell from 4th to nowhere on the leaderboard. The reason says "mulligan used". I have mulligans switched off!! My wife watched the whole round.',
      ),
      said(
        'player',
        20,
        'Sorry for the tone. She says I did press M on the 12th. I thought that opens the map. Can I play it again?',
      ),
    ],
  },
  {
    subject:
      'A long list of small things after three weeks of playing every evening with my brother-in-law on two machines',
    status: 'open',
    source: 'web',
    userId: 'person-27',
    messages: [
      said(
        'player',
        33,
        [
          'First of all, great work. Now the list, in no order:',
          '1. The wind sock on the practice range points into the wind.',
          '2. When my brother-in-law hosts, my putts sound like his.',
          '3. Could gimmes be set per player? He is generous with himself.',
          '4. Frame rate halves on Tesk Links when the rain starts, only on his machine (an older card).',
          '5. The scorecard cuts off our name. We are the Tannenbaum-Whitfields and will not become shorter.',
          '6. A fox stood on the 14th green and would not leave. We liked that. Please keep it.',
          'Take your time with it.',
        ].join('\n'),
      ),
    ],
  },
  {
    subject: 'Crash report from the car park',
    status: 'open',
    source: 'launcher',
    name: 'Ned',
    email: null,
    app: ['0.0.9', 'Windows 11'],
    messages: [
      said(
        'player',
        37,
        'Game crashed while building a course, twice. I am not signed in because I only wanted to try it. Log is attached.',
        { attachments: [['crash.dmp', 18_874_368]] },
      ),
    ],
  },
  {
    subject: 'Automatic reply: out of office',
    status: 'open',
    source: 'email',
    userId: 'person-12',
    draft: {
      action: 'ignore',
      reason: 'This is an out-of-office reply to our own mail.',
    },
    messages: [
      said(
        'player',
        41,
        'I am on the golf course until Monday and read no mail there. In urgent cases shout "fore".',
        { byEmail: true },
      ),
    ],
  },
  {
    subject: 'Swing film is upside down',
    status: 'waitingOnPlayer',
    source: 'game',
    userId: 'person-5',
    app: ['1.4.0', 'Windows 11'],
    messages: [
      said(
        'player',
        60,
        'My second camera hangs from the ceiling, so the film from behind is upside down. Can the game turn it?',
        { attachments: [['ceiling.mp4', 7_340_032]] },
      ),
      received(60),
      said(
        'support',
        44,
        'Hi Yuki,\n\nit can: open the camera settings, choose the second camera, and press "Turn" twice. Films that are already recorded stay as they are.\n\nDid that do it?\n\nAda from Tesk Golf',
      ),
    ],
  },
  {
    subject: 'Re: Your round on Tesk Links',
    status: 'waitingOnPlayer',
    source: 'email',
    userId: 'person-17',
    messages: [
      said('player', 96, 'The round of Tuesday is missing from my statistics.', { byEmail: true }),
      said(
        'support',
        80,
        'Hi Felix,\n\nrounds with fewer than nine holes do not count towards the handicap, but they are in the list of rounds. Do you see it there?\n\nAda from Tesk Golf',
      ),
    ],
  },
  {
    subject: 'No address, no account, one question',
    status: 'waitingOnPlayer',
    source: 'game',
    name: '',
    email: null,
    app: ['1.3.0', 'Linux'],
    messages: [
      said('player', 120, 'Can two people share one putter in the bag?'),
      said(
        'support',
        118,
        'Hi,\n\nyes: the bag belongs to the profile, and both can choose the same one.\n\nAda from Tesk Golf',
      ),
    ],
  },
  {
    subject: 'Invoice for our club evening',
    status: 'waitingOnPlayer',
    source: 'web',
    name: 'Ingrid Falk, Heathbridge Golf Society',
    email: 'office@heathbridge.example',
    messages: [
      said(
        'player',
        140,
        'We would like to play on four machines in the clubhouse. Do we need a licence for each, and can you invoice a society?',
      ),
      said(
        'support',
        130,
        'Hi Ingrid,\n\nfour machines need no licence of their own. Which address shall the invoice name?\n\nAda from Tesk Golf',
      ),
    ],
  },
  {
    subject: 'My course vanished after the merge',
    status: 'closed',
    source: 'launcher',
    userId: 'player-1',
    app: ['0.1.0', 'Windows 11'],
    messages: [
      said('player', 400, 'I built Millbrook for two weekends and now the list shows another one.'),
      received(400),
      said(
        'support',
        390,
        'Hi Pia,\n\nMillbrook was listed three times, and the listings have become one. Your version is safe: open the course and look under "Versions".\n\nAda from Tesk Golf',
      ),
      said('player', 389, 'Found it, phew. Thank you!'),
      said('support', 388, 'Glad to hear it.\n\nAda from Tesk Golf'),
    ],
  },
  {
    subject: 'Left-handed with a right-handed putter',
    status: 'closed',
    source: 'web',
    userId: 'player-2',
    messages: [
      said(
        'player',
        610,
        'I am a lefty but putt right-handed. The game always stands on the wrong side on the green.',
      ),
      said(
        'support',
        600,
        'Hi,\n\nthere is a switch for exactly that on the profile page now. You are not the only one.\n\nAda from Tesk Golf',
      ),
    ],
  },
  {
    subject: 'Le jeu en français ?',
    status: 'closed',
    source: 'email',
    userId: 'person-6',
    messages: [
      said('player', 700, 'Bonjour, est-ce qu’une version française est prévue ? Merci d’avance.', {
        byEmail: true,
      }),
      said(
        'support',
        690,
        'Bonjour Odile,\n\npas encore, mais nous y pensons. Merci de votre patience !\n\nAda, Tesk Golf',
      ),
    ],
  },
  {
    subject: 'Delete my account please',
    status: 'closed',
    source: 'web',
    name: 'K. Loewe',
    email: 'kloewe@post.example',
    messages: [
      said('player', 820, 'Nothing personal, I took up tennis. Please delete my account and data.'),
      said('support', 815, 'Hi,\n\ndone. Many good matches!\n\nAda from Tesk Golf', {
        emailError: 'The connection to the mail server was lost',
      }),
    ],
  },
  {
    subject: 'Asset pack: 240 benches in one go',
    status: 'closed',
    source: 'launcher',
    userId: 'person-10',
    app: ['0.1.0', 'Linux'],
    messages: [
      said(
        'player',
        900,
        'I modelled every bench of our town for my course. Uploading one at a time takes for ever:\n\nhttps://post.example/benches/a-very-long-address-that-has-no-place-to-break/because-it-is-one-word-0123456789012345678901234567890123456789',
        {
          attachments: [
            ['benches-1-to-80.zip', 48_300_000],
            ['benches-81-to-160.zip', 47_100_000],
            ['benches-161-to-240.zip', 51_900_000],
            ['readme.txt', 0],
          ],
        },
      ),
      said(
        'support',
        880,
        'Hi Priya,\n\nthat is a lot of sitting. You can drop all the files on the page at once.\n\nAda from Tesk Golf',
      ),
    ],
  },
  {
    subject: 'Thank you so much',
    status: 'closed',
    source: 'game',
    userId: 'person-30',
    app: ['1.3.0', 'Windows 11'],
    messages: [
      said(
        'player',
        1100,
        'My father played Great Heath all his life and cannot walk it any more. Yesterday he played it again from his chair and birdied the 3rd. That is all I wanted to say.',
      ),
      said(
        'support',
        1095,
        'Hi Amina,\n\nyour mail now hangs on our wall. Greetings to your father, and well played.\n\nAda from Tesk Golf',
      ),
    ],
  },
]
