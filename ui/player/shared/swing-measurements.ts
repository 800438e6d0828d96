/** What the swing cameras measure of a swing, and how it is named. */

export const swingPositions = ['Address', 'Top', 'Impact'] as const

type Definition = { label: string; unit: 'deg' | 'cm'; help: string }

/** Measured at each position: `pelvisTurn` is found as `pelvisTurnTop` and so on. */
export const swingMetricDefinitions = {
  pelvisTurn: {
    label: 'Hip turn',
    unit: 'deg',
    help: 'How far the hips have turned from square to the target line.',
  },
  thoraxTurn: {
    label: 'Shoulder turn',
    unit: 'deg',
    help: 'How far the shoulders (the chest) have turned from square.',
  },
  xFactor: {
    label: 'X-factor',
    unit: 'deg',
    help: 'Shoulder turn minus hip turn: how much more the shoulders have turned.',
  },
  shoulderTilt: {
    label: 'Shoulder tilt',
    unit: 'deg',
    help: "The shoulders' slope; lead shoulder up is positive.",
  },
  pelvisTilt: { label: 'Hip tilt', unit: 'deg', help: "The hips' slope; lead hip up is positive." },
  spineAngle: { label: 'Spine angle', unit: 'deg', help: "The spine's forward bend from upright." },
  spineChange: {
    label: 'Spine change',
    unit: 'deg',
    help: "The spine angle's change from address (standing up shows as early extension).",
  },
  sideBend: { label: 'Side bend', unit: 'deg', help: "The spine's bend to the side." },
  pelvisSway: {
    label: 'Hip sway',
    unit: 'cm',
    help: "The hips' move along the target line from address.",
  },
  pelvisThrust: {
    label: 'Hip thrust',
    unit: 'cm',
    help: "The hips' move toward the ball from address.",
  },
  pelvisLift: { label: 'Hip lift', unit: 'cm', help: "The hips' move up from address." },
  shoulderSway: {
    label: 'Shoulder sway',
    unit: 'cm',
    help: "The shoulders' move along the target line from address.",
  },
  shoulderThrust: {
    label: 'Shoulder thrust',
    unit: 'cm',
    help: "The shoulders' move toward the ball from address.",
  },
  shoulderLift: {
    label: 'Shoulder lift',
    unit: 'cm',
    help: "The shoulders' move up from address.",
  },
  headSway: {
    label: 'Head sway',
    unit: 'cm',
    help: "The head's move along the target line from address.",
  },
  headLift: { label: 'Head lift', unit: 'cm', help: "The head's move up from address." },
  leadArm: {
    label: 'Lead arm',
    unit: 'deg',
    help: "The lead arm's angle at the elbow: 180° is straight.",
  },
  leadKneeFlex: { label: 'Lead knee flex', unit: 'deg', help: 'How far the lead knee is bent.' },
  wristHinge: {
    label: 'Wrist hinge',
    unit: 'deg',
    help: 'The angle between the lead forearm and the shaft.',
  },
} as const satisfies Record<string, Definition>

export type SwingMetric = keyof typeof swingMetricDefinitions

export const swingMeasurementGroups: readonly { title: string; metrics: SwingMetric[] }[] = [
  { title: 'Rotation', metrics: ['pelvisTurn', 'thoraxTurn', 'xFactor'] },
  {
    title: 'Posture',
    metrics: ['spineAngle', 'spineChange', 'sideBend', 'shoulderTilt', 'pelvisTilt'],
  },
  {
    title: 'Movement',
    metrics: [
      'pelvisSway',
      'pelvisThrust',
      'pelvisLift',
      'shoulderSway',
      'shoulderThrust',
      'shoulderLift',
      'headSway',
      'headLift',
    ],
  },
  { title: 'Arms and legs', metrics: ['leadArm', 'wristHinge', 'leadKneeFlex'] },
]

/** In the order in which they should be fastest. */
export const kinematicParts = [
  { key: 'pelvis', name: 'Hips' },
  { key: 'thorax', name: 'Shoulders' },
  { key: 'leadArm', name: 'Lead arm' },
  { key: 'club', name: 'Club' },
] as const

const sources = new Map([
  ['bothCameras', 'both cameras, in 3D'],
  ['faceOn', 'the face-on camera'],
  ['downTheLine', 'the down-the-line camera'],
  ['eachCamera', 'each camera on its own'],
])

export const swingSourceText = (source?: string | null): string =>
  sources.get(source ?? '') ?? 'your swing cameras'

export const hasSwingNumbers = (row: object): boolean =>
  Object.values(row).some(value => typeof value === 'number')
