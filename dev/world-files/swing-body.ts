/**
 * A right-handed golfer's swing in three dimensions: x towards the target, y up, z from the
 * golfer to the ball, in metres. Cameras see it from in front or down the line.
 */
export type Spot = [x: number, y: number, z: number]

export type Pose = {
  /** In the order of the tracked keypoints: head, shoulders, elbows, wrists, hips, knees, ankles. */
  joints: Spot[]
  grip: Spot
  clubHead: Spot
  /**
   * Null once the ball has flown off.
   */
  ball: Spot | null
}

export const framesPerSecond = 60
const addressSeconds = 0.35
const backswingSeconds = 0.82
const downswingSeconds = 0.27
const finishSeconds = 0.7
const heldSeconds = 0.35
/**
 * 0.35 + 0.82 + 0.27 puts impact at 1.44 s, and the whole film then lasts 2.49 s.
 */
export const impactSeconds = addressSeconds + backswingSeconds + downswingSeconds
export const filmSeconds = impactSeconds + finishSeconds + heldSeconds

/**
 * Eases in and out between 0 and 1. Times before or after a phase are held at its ends, so each
 * phase can be asked about at any second of the film.
 */
const smooth = (t: number) => {
  const held = Math.min(1, Math.max(0, t))
  return held * held * (3 - 2 * held)
}
const radians = (degrees: number) => (degrees * Math.PI) / 180

/** From 0 at address over 1 at the top and 0 at impact to -1 at the finish. */
function swingAt(seconds: number): { arms: number; body: number; hinge: number } {
  const back = smooth((seconds - addressSeconds) / backswingSeconds)
  const top = addressSeconds + backswingSeconds
  // Left linear, because each part below bends it in its own way. At 0.5 the arms are still at
  // about 0.77 and the hinge at 0.94, while the body is already back to 0.26. At impact the three
  // stand at 0, 0 and -0.25.
  const down = Math.min(1, Math.max(0, (seconds - top) / downswingSeconds))
  const through = smooth((seconds - impactSeconds) / finishSeconds)
  // The body leads, the club comes last.
  return {
    arms: back - down ** 2.1 - through,
    body: back - smooth(down * 1.12) * 1.25 - through * 0.75,
    hinge: back * (1 - down ** 4) + through * 0.8,
  }
}

export function poseAt(seconds: number): Pose {
  const { arms, body, hinge } = swingAt(seconds)
  const risen = smooth((seconds - impactSeconds) / finishSeconds)
  // The spine leans 36 degrees towards the ball until impact and straightens to 14 by the finish.
  const bend = radians(36 - risen * 22)
  const hips: Spot = [risen * 0.12 - Math.max(0, body) * 0.03, 0.95 + risen * 0.03, 0]
  const spine: Spot = [
    -risen * 0.05 - (body < 0 ? -body * 0.06 : 0),
    Math.cos(bend),
    Math.sin(bend),
  ]
  const along = (from: Spot, way: Spot, metres: number): Spot => [
    from[0] + way[0] * metres,
    from[1] + way[1] * metres,
    from[2] + way[2] * metres,
  ]
  const chest = along(hips, spine, 0.5)
  const head = along(hips, spine, 0.78)
  /** Left and right of a line across the body, turned about the spine. */
  const across = (middle: Spot, half: number, turn: number, dip: number): [Spot, Spot] => {
    // Without a turn the line lies along x, with the first spot nearer the target. A positive turn
    // swings that spot towards the ball and the second away from it, and the dip lowers the first
    // as much as it raises the second.
    const [side, depth] = [Math.cos(turn) * half, Math.sin(turn) * half]
    return [
      [middle[0] + side, middle[1] - dip, middle[2] + depth],
      [middle[0] - side, middle[1] + dip, middle[2] - depth],
    ]
  }
  const [leadShoulder, trailShoulder] = across(chest, 0.2, radians(88 * body), 0.03 + body * 0.11)
  const [leadHip, trailHip] = across(hips, 0.14, radians(42 * body), body * 0.03)

  // 152 degrees at the top and -152 at the finish; at 0 the arms hang down and a little towards
  // the ball.
  const turned = radians(152 * arms)
  const lift = Math.abs(arms) * 0.08
  const way = (angle: number): Spot => [
    -Math.sin(angle),
    -Math.cos(angle) * 0.9 + lift,
    Math.cos(angle) * 0.36 - Math.abs(Math.sin(angle)) * 0.05,
  ]
  const hands = along(chest, way(turned), 0.6)
  // The hinge carries the club on in the direction the arms have turned: 152 + 92 = 244 degrees at
  // the top. The fallback to 1 matters where the arms are exactly 0, as the sign would be 0 there
  // and drop the hinge.
  const bent = turned + radians(92) * hinge * Math.sign(arms || 1)
  const clubWay: Spot = [
    -Math.sin(bent),
    -Math.cos(bent) * 0.79,
    Math.cos(bent) * 0.61 - Math.abs(Math.sin(bent)) * 0.12,
  ]
  const clubHead = along(hands, clubWay, 0.93)
  const between = (a: Spot, b: Spot, t: number, drop: Spot): Spot => [
    a[0] + (b[0] - a[0]) * t + drop[0],
    a[1] + (b[1] - a[1]) * t + drop[1],
    a[2] + (b[2] - a[2]) * t + drop[2],
  ]
  const leadElbow = between(leadShoulder, hands, 0.5, [0, -0.01 - risen * 0.08, risen * 0.06])
  const trailElbow = between(trailShoulder, hands, 0.5, [-0.03 * body, -0.06 - arms * 0.07, 0.02])
  const leadAnkle: Spot = [0.21, 0.09, 0]
  const trailAnkle: Spot = [-0.21 + risen * 0.07, 0.09 + risen * 0.13, -risen * 0.04]
  const leadKnee = between(leadHip, leadAnkle, 0.5, [
    -Math.max(0, body) * 0.06,
    0,
    0.1 - risen * 0.06,
  ])
  const trailKnee = between(trailHip, trailAnkle, 0.5, [risen * 0.1, 0, 0.1])
  const nose: Spot = [head[0], head[1] - 0.02, head[2] + 0.11]
  const flight = seconds - impactSeconds
  // At address the club head comes out near y 0.08 and z 1.08, right beside this spot. Other arm,
  // spine or club lengths would need another ball position.
  const ball: Spot = [0.03, 0.02, 1.02]
  return {
    joints: [
      nose,
      [head[0] + 0.03, head[1] + 0.02, head[2] + 0.09],
      [head[0] - 0.03, head[1] + 0.02, head[2] + 0.09],
      [head[0] + 0.08, head[1], head[2]],
      [head[0] - 0.08, head[1], head[2]],
      leadShoulder,
      trailShoulder,
      leadElbow,
      trailElbow,
      hands,
      along(hands, clubWay, 0.07),
      leadHip,
      trailHip,
      leadKnee,
      trailKnee,
      leadAnkle,
      trailAnkle,
    ],
    grip: hands,
    clubHead,
    ball: flight < 0 ? ball : flight < 0.12 ? [ball[0] + flight * 45, flight * 12, ball[2]] : null,
  }
}
