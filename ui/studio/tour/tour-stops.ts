/** What the studio's tours say, and what they point at. */

export type TourStop = {
  /** A selector. */
  target: string
  /**
   * Handed to the engine as it is, and also the label by which the tour's test finds the words on
   * the page. It is no key: "Undo and Redo" is in the frame's and the map's stops, "Its town" in
   * those of both find and club, and "What you draw" in those of golf and roads. Tell stops apart
   * by the object itself, as the runner's test does.
   */
  title: string
  /**
   * Plain text that nothing checks against the page. It names buttons, steps and cards in words,
   * such as "This is it" or "Selected card", so a control that is renamed while its `data-tour`
   * name stays keeps its stop, and the words go stale without any error. Some stops also send the
   * player to other steps by name, as the last stop of `look` does with Golf, Buildings & fences
   * and Trees, so renaming a step means reading through the other steps' stops, too.
   */
  content: string
  /**
   * Left out, it becomes `auto` in `toTourEngineStep`, and the engine picks the side. Only the
   * stops on the course map and on the footprint's map use `center`, as such a large target may
   * leave no room at its sides. A side given here is where the words should go, but the engine
   * step also lets them shift across the target, so in a small window they can end up over the
   * control.
   */
  placement?: 'top' | 'bottom' | 'left' | 'right' | 'center'
  /** The map shows it only while a shape is selected, or while none is. */
  selectsShape?: boolean
}

/**
 * Makes the selector for an element that carries the name in its `data-tour` attribute:
 * `studio-next` gives `[data-tour="studio-next"]`. The name goes between the quotes as it is, so
 * one with a double quote in it would break the selector, and `querySelector` throws on that.
 * Letter case counts, as in `field-courses-altitudeM`. If the name here and the attribute on the
 * page drift apart, nothing fails: the runner finds no element and leaves the stop out. Where
 * several elements share a name, the first in the document is pointed at.
 */
export const tourTarget = (name: string) => `[data-tour="${name}"]`

/**
 * Ties the stops to the map by its accessible name, so changing that label drops each of them from
 * the tours. Several stops share it, and one tour can come back to the map: a replay on golf
 * points at it first for the map's own part, then twice more for golf's, with other words each
 * time. A stop can't be told by its target, then. On align, which has no map part, it is pointed
 * at once.
 */
const courseMap = '[aria-label="Course map"]'
/** The kinds to draw stand in a row of their own, which is pointed at as a whole. */
const whatYouDraw = ':has(> [aria-label="What you draw"]), [aria-label="What you draw"]'

/**
 * Comes before the map's and the step's stops, and in this order. It plays only in a tour that
 * starts by itself while `frame` is unseen; a replay leaves it out. Being seen is kept for the
 * whole part, not for each stop: if six of the eight are on the page, those six are shown and
 * `frame` is marked, and the other two don't come up by themselves later. For the same reason a
 * stop added here doesn't reach a player who has already ended this part.
 */
export const frameTourStops: readonly TourStop[] = [
  {
    target: 'nav[aria-label="Steps"]',
    placement: 'right',
    title: 'The steps',
    content:
      "Each step is one part of the course, in the order a course is built: its club and card, its map, its holes, its style. Under each is where it stands, read off the course as it is: what it has, or in amber what it still needs. While you're editing a course, you can open any step from here. The panel button beside GREENLOFT folds the list to the steps' numbers.",
  },
  {
    target: tourTarget('studio-heading'),
    placement: 'bottom',
    title: 'What this step is for',
    content:
      'What to do on this step (point at it to read it all), and beside it, in amber, how many holes it still lacks, if any. Point at that or tap it to read what ("Hole 3 needs its par").',
  },
  {
    target: tourTarget('studio-next'),
    placement: 'left',
    title: 'Next',
    content:
      "Goes on to the next step. While you're adding a course, it waits until the step has what it needs; its tooltip says what's missing.",
  },
  {
    target: tourTarget('studio-tour'),
    placement: 'left',
    title: 'This tour',
    content: "Plays this step's tour again. Each step has its own.",
  },
  {
    target: 'button[title="Take back your last change"]',
    placement: 'bottom',
    title: 'Undo and Redo',
    content:
      'Takes back your last change, or puts it back. Every change you make is kept in your draft until you submit it.',
  },
  {
    target: 'button[title^="Open this course in the game"]',
    placement: 'bottom',
    title: 'Edit in game',
    content:
      "Opens the course in the game's editor beside Greenloft. Edit it there, see every change you make here as you make it, and play it as practice.",
  },
  {
    target: tourTarget('studio-draft'),
    placement: 'bottom',
    title: 'Your draft',
    content:
      "Everything you've changed on this course, listed in words. Open it to take a change out, or to submit them all to the course everybody plays, with a note saying what you changed. Your draft is kept on the server until then, even if you close the launcher.",
  },
  {
    target: tourTarget('studio-exit'),
    placement: 'bottom',
    title: 'Exit',
    content: 'Leaves Greenloft. Your draft is kept for when you come back.',
  },
]

/**
 * The four map steps share this part and its one mark, `map`: once it has played on golf, roads
 * starts with its own stops alone, while a replay on either brings it back. The selectors with
 * `^=` match the start of a title, so what follows "Select (" may change freely. The runner looks
 * for targets before the tour begins, and thus before `selectsShape` sends its event, so a stop is
 * in the tour only if its target is on the page at that moment, whatever the event would bring up
 * later.
 */
export const mapTourStops: readonly TourStop[] = [
  {
    target: courseMap,
    placement: 'center',
    title: 'The map',
    content:
      "The course over our lidar survey's shaded ground and the satellite pictures. Only this step's shapes can be edited; the others can be shown for reference. Drag to pan, scroll or pinch to zoom.",
  },
  {
    target: 'button[title^="Select ("]',
    placement: 'bottom',
    title: 'Select',
    content: 'Click a shape to select it, then drag its points to reshape it.',
  },
  {
    target: 'button[title^="Spline ("]',
    placement: 'bottom',
    title: 'Draw',
    content:
      "Draws a new shape: click around its outline and click the first point again to close it. It becomes this step's kind of shape: on Golf, the surface picked beside the tool (a green, a bunker, deep rough).",
  },
  {
    target: 'button[title^="Magic Wand"]',
    placement: 'bottom',
    title: 'Magic wand',
    content:
      'Click inside a green, a bunker or a pond on the satellite picture and it traces the outline for you. Check the trace and fix any points it got wrong.',
  },
  {
    target: tourTarget('map-undo'),
    placement: 'bottom',
    title: 'Undo and Redo',
    content:
      'Takes back your last change on the map, or puts it back; each says what it will do. Ctrl+Z and Ctrl+Shift+Z do the same. Every change you make is kept in your draft until you submit it.',
  },
  {
    target: tourTarget('map-selected'),
    placement: 'right',
    selectsShape: true,
    title: 'The selected shape',
    content:
      "The shape you've selected: how it's drawn, its smoothing, and for trees their spacing and mix, and a button that selects every one of its kind. With nothing selected, it says so.",
  },
  {
    target: tourTarget('studio-steps-shown'),
    placement: 'left',
    title: "What's shown",
    content:
      "Each step's shapes, in the order of the steps. Only this step's start shown: tick others to see them, too. The slider sets how strongly every shape is drawn over the pictures.",
  },
  {
    target: tourTarget('map-pictures'),
    placement: 'left',
    title: 'The pictures',
    content:
      'Shows or hides the satellite pictures and the shaded ground under the shapes, and how strongly each is drawn.',
  },
]

/**
 * Keyed by step id, which is also the name under which the step is remembered as seen: golf is
 * kept as `studio-tour:seen:golf`. Renaming a key alone leaves its step without stops, and the
 * type accepts any string. The ids `frame` and `map` are taken by the shared parts, and a step
 * called so would share their marks. A list may hold more than a page shows, since the runner
 * drops what it can't find. For `whatYouDraw` the row comes before its child in the document, so
 * `querySelector` returns the row.
 */
export const stepTourStops: Readonly<Record<string, readonly TourStop[]>> = {
  find: [
    {
      target: 'input[aria-label="Course name"], input[aria-label="Facility name"]',
      title: 'Its name',
      content:
        "Type the name it goes by. The directory is searched as you type, so you can see straight away whether it's already there.",
    },
    {
      target: tourTarget('find-town'),
      title: 'Its town',
      content:
        "Pick the country, state and town. Every course already listed in that town is shown too, in case it's there under another name, such as its club's.",
    },
    {
      target: tourTarget('find-none'),
      placement: 'top',
      title: 'None of these',
      content:
        "If it isn't listed, this goes on to add it, with the name and town you typed already filled in. If it is listed, choose This is it on its row to open it instead.",
    },
    {
      target: tourTarget('studio-add-exit'),
      placement: 'bottom',
      title: 'Exit',
      content: 'Leaves without adding anything.',
    },
  ],
  club: [
    {
      target: tourTarget('field-clubs-name'),
      title: "The club's name",
      content:
        'The name of the club the course belongs to, which every course at the club shares. Leave it blank when the club and the course have the same name.',
    },
    {
      target: tourTarget('club-town'),
      title: 'Its town',
      content:
        'The country, state and town the club is in. It decides where the course is listed in the directory.',
    },
    {
      target: tourTarget('club-address'),
      title: 'Its address',
      content:
        'The street address. Type it, or search for it and pick the match. Where the course is goes on the next step, Terrain, as its footprint.',
    },
    {
      target: tourTarget('club-courses'),
      placement: 'top',
      title: 'Every course at the club',
      content:
        "The club's courses, each with its details: at a club with nines, each nine, any two of which play as an 18. This course's details are yours to change here; open another to change its own in Greenloft, and your draft of this one is kept. If two listings are one course, tick both and merge them, choosing whose name and scorecard the course keeps.",
    },
    {
      target: tourTarget('field-courses-name'),
      title: "The course's name",
      content:
        "The course's own name, such as the Lake Course at Pine Hill Golf Club. For a club with one course, it's usually the club's name.",
    },
    {
      target: tourTarget('course-club'),
      title: 'Its club',
      content:
        "The club it's at. Pick another club to move the course there, or A new club to start one.",
    },
    {
      target: tourTarget('field-courses-altitudeM'),
      title: 'Altitude',
      content:
        'Its height above sea level in feet. The game uses it for how far the ball flies in thinner air.',
    },
    {
      target: tourTarget('field-courses-windTowardDeg'),
      title: 'Prevailing wind',
      content:
        "The way its usual wind blows, as a bearing it blows toward. The game's wind is based on it.",
    },
    {
      target: tourTarget('field-courses-designer'),
      title: 'Architect',
      content: "Who designed the course in real life. Leave it blank if you don't know.",
    },
  ],
  terrain: [
    {
      target: tourTarget('footprint-map'),
      placement: 'center',
      title: "The course's footprint",
      content:
        "The footprint is where the course is: the ground it's built on, and where it's listed. Tap the map to centre it there, or drag its centre. Drag the map to look round, and zoom with the + and − buttons.",
    },
    {
      target: tourTarget('footprint-size'),
      title: 'Its size',
      content:
        'Make the footprint big enough to hold every hole, with a little room round the edge. Auto sizes it round every hole and centres it on them; the buttons change a side 100 m at a time, or type it in metres.',
    },
    {
      target: tourTarget('footprint-centre'),
      title: 'Its centre',
      content:
        "The square's centre in latitude and longitude. Type one in to put the square exactly there, when you know where the course is.",
    },
    {
      target: tourTarget('footprint-search'),
      title: 'Find a place',
      content:
        "Search for a town, a road or the course's name to jump the map there. The square moves with it.",
    },
    {
      target: tourTarget('terrain-canvas'),
      title: 'Footprint',
      content:
        "The footprint, and the ground round it out to its surroundings and its horizon. Auto beside each sizes it: the footprint round every hole, the surroundings and horizon as far as can be seen from the course; change one yourself and it's yours. The ground gets coarser the further it is from play.",
    },
    {
      target: tourTarget('terrain-sources'),
      title: 'Survey data',
      content:
        'The elevation surveys that cover the course, best first: national lidar where there is some, otherwise satellite elevation.',
    },
    {
      target: tourTarget('terrain-build'),
      placement: 'bottom',
      title: 'Build the ground',
      content:
        "Builds the course's ground from the best survey. The map steps open once it's done.",
    },
  ],
  scorecard: [
    {
      target: 'section[aria-label="Scorecards near this course"]',
      title: 'Scorecards we have',
      content:
        'A course with no scorecard is offered the ones we hold near it. Use one to fill in the whole card at once.',
    },
    {
      target: tourTarget('scorecard-holes'),
      title: "Each hole's par and stroke index",
      content:
        "Par is the hole's par. HCP is its stroke index, 1 for the hardest hole and 18 for the easiest. (W) is the women's, where it differs. The card runs to 18 holes; fill in as many as the course has, from hole 1.",
    },
  ],
  teeCard: [
    {
      target: tourTarget('field-tees-name'),
      title: "The tee's name",
      content: 'What the club calls this set of tees: Blue, White, Championship.',
    },
    {
      target: tourTarget('tee-colour-kind'),
      title: 'Colour and kind',
      content:
        "The circle sets the tee's marker colour in the game. Tick combo if it's a mix of other tees (blue on some holes, white on others) rather than tees of its own.",
    },
    {
      target: tourTarget('tee-ratings'),
      title: 'Ratings',
      content:
        "The course rating and slope off this tee, for men and women, from the card. Leave them blank if the card doesn't rate it.",
    },
    {
      target: tourTarget('tee-yardages'),
      title: 'Yardage and par from this tee',
      content:
        "The length of every hole from this tee, and its par from here where that differs from the hole's. Every hole with a par needs a yardage from each tee.",
    },
    {
      target: tourTarget('tee-remove'),
      placement: 'left',
      title: 'Remove the tee',
      content: "Takes this tee off the course's card, in your draft.",
    },
    {
      target: tourTarget('tee-add'),
      placement: 'top',
      title: 'Add a tee',
      content: "Adds a set of tees the card doesn't list yet. Name it and give it its yardages.",
    },
  ],
  align: [
    {
      target: tourTarget('align-layers'),
      placement: 'left',
      title: 'Line each one up with the shading',
      content:
        "The Google and Bing pictures, the course's mapped shapes and any picture you import, each lined up onto the shaded ground. Line them all up before going on: everything you draw is traced over the pictures, and the game builds the shapes on the shaded ground.",
    },
    {
      target: 'button[aria-label^="Locked: "]',
      placement: 'left',
      title: 'Lock and unlock',
      content:
        "Each layer has a lock. Unlock one and a drag on the map moves it, and only it: everything locked stays where it is. Unlocking another locks the last, so one moves at a time. Lock it again once it's lined up so a stray drag can't nudge it. Under each name is how far it's moved from where its source put it. The shaded ground is our lidar survey: everything lines up onto it, so it never moves and has no lock.",
    },
    {
      target: courseMap,
      placement: 'center',
      title: 'Drag to line up',
      content:
        "Drag the unlocked layer until bunkers, greens and paths sit on their shading; the picture around the course moves with it. Each layer's tick box and slider show it, hide it and fade it, so you can line up against whichever you trust.",
    },
    {
      target: tourTarget('align-import'),
      placement: 'left',
      title: 'Your own overlays',
      content:
        'Import overlay brings in a course map or an old aerial. It comes in unlocked: drag it into place, and size and turn it in its row.',
    },
  ],
  golf: [
    {
      target: tourTarget('studio-steps-shown'),
      placement: 'left',
      title: 'Every golf surface',
      content:
        'The greens and their fringes, the tees, the fairways and their semi-rough, the bunkers, the rough, the deep rough and the desert, the water and the out-of-bounds line, a row each with how many there are. Tick a row to show or hide it.',
    },
    {
      target: whatYouDraw,
      placement: 'bottom',
      title: 'What you draw',
      content:
        'The surface a new shape is: a green, a tee, a fairway, a bunker, rough, deep rough or desert, a pond or a stream, or an out-of-bounds line. Pick it, then draw.',
    },
    {
      target: courseMap,
      placement: 'center',
      title: 'Every shape on its own',
      content:
        'The fringes, the semi-rough, the rough and the deep rough round the play were worked out once when the course was first opened. From now on each is a shape like any other: drag its points to reshape it, or delete it. Moving a green moves its fringe with it.',
    },
    {
      target: tourTarget('course-ground'),
      placement: 'bottom',
      selectsShape: false,
      title: "The course's ground",
      content:
        "What lies past every shape: parkland rough or desert. Its soil is the Desert style card's, and what grows there the Trees step's tree style.",
    },
    {
      target: courseMap,
      placement: 'center',
      title: 'The out-of-bounds line',
      content:
        "The white line around the course is out of bounds: a ball outside it is out. It's the course's edge as OpenStreetMap maps it, grown wherever a green, a tee or a hole's line of play would fall outside. Where a yard's fence stands on it, the fence is the line. Press the line and drag its points to where the course's fence, hedge or road really is.",
    },
  ],
  trees: [
    {
      target: courseMap,
      placement: 'center',
      title: 'Trees and rocks',
      content:
        'Every tree and rock is a point of its own: press one to pick it, drag it to move it, and set its type or height in the Selected card. Place new ones, or fill an area with trees, with the draw tool. The pine straw under the trees is on the Golf step. Every change goes into your draft.',
    },
  ],
  roads: [
    {
      target: whatYouDraw,
      placement: 'bottom',
      title: 'What you draw',
      content:
        'The kind of line or ground a new shape is: a cart path, a road, or paving or a car park. Pick it, then draw.',
    },
  ],
  houses: [
    {
      target: tourTarget('studio-steps-shown'),
      placement: 'left',
      title: 'Buildings and fences',
      content:
        "The buildings and the fences are a row each: every fence, wall and hedge, OpenStreetMap's or one drawn. Tick a row to show or hide it.",
    },
  ],
  layout: [
    {
      target: tourTarget('layout-holes'),
      placement: 'right',
      title: "Each hole's tees, aim point and pins",
      content:
        'Open a hole to place its tee for each set of tees, the aim point down the fairway, and a pin for each day. Choose a place button, then click the map; drag anything to move it.',
    },
    {
      target: 'button[title="Drag this hole to give it a new number"]',
      placement: 'right',
      title: 'Hole numbers',
      content:
        "When the map's hole numbers are wrong, drag a hole by this grip to its number. Its tees and pins go with it; the scorecard stays on the numbers.",
    },
    {
      target: 'button[title^="Put every hole\'s tees"]',
      placement: 'bottom',
      title: 'Start again from the map',
      content:
        'Puts every tee, aim point and pin back where the mapped holes place them, in your draft.',
    },
  ],
  look: [
    {
      target: 'section[aria-label="Whole course"]',
      title: 'Every surface at once',
      content: 'How dry and how warm all the grass is: moving these sets every surface below.',
    },
    {
      target: 'section[aria-label="Fairways and fringe"]',
      title: 'Each surface',
      content:
        "A surface's own dryness and warmth, with a preview of it beside them. The ground and the bunkers' sand are on the Golf step, the houses on Buildings & fences, the trees on Trees.",
    },
  ],
}

/** The last stop where a course is being added. */
const addItStop: TourStop = {
  target: tourTarget('studio-add'),
  placement: 'bottom',
  title: 'Add it',
  content:
    'Adds the course to the directory for everybody, then opens it in Greenloft for its map, holes and style.',
}

/**
 * Looks the step up as an own key, because a plain lookup of an id such as `constructor` would
 * reach the object's prototype and give a function, which can't be spread. The `!` rests on that
 * check. A step without an entry gives an empty list, or only the stop for adding: `landcover`
 * gives none, and one while adding. The array is new on each call but holds the same stop objects,
 * which the runner's test relies on. "Add it" goes last, and is shown only if its button is on the
 * page.
 */
export const stepTourFor = (stepId: string, adding: boolean): readonly TourStop[] => [
  ...(Object.hasOwn(stepTourStops, stepId) ? stepTourStops[stepId]! : []),
  ...(adding ? [addItStop] : []),
]

/**
 * Decides whether `mapTourStops` goes before the step's own stops: a replay on golf plays both
 * parts, on club only its own. Having a map isn't what counts. Align points at the course map too,
 * but isn't listed, so it plays its own four stops at most. A step added here gets the map's part
 * on a replay straight away, but by itself only for a player who hasn't seen it on another of
 * these steps.
 */
export const hasMapTour = (stepId: string) => ['golf', 'trees', 'houses', 'roads'].includes(stepId)

/**
 * Answers from the lists alone and never looks at the page, so true doesn't promise a tour: the
 * runner may still find none of the targets and show nothing. The frame's stops don't count, since
 * a replay never plays them; `landcover` is therefore false, and its test expects no Tour button
 * there. While adding it is true for any step, because of the "Add it" stop. The four map steps
 * have entries of their own today, so the first check matters only if one of those is taken out.
 */
export const hasTour = (stepId: string, adding: boolean) =>
  hasMapTour(stepId) || stepTourFor(stepId, adding).length > 0
