/** The help texts of the map editor and the hole layout. */
import type { ReactNode } from 'react'

type HelpText = { title: string; body: ReactNode }

const list = (...points: ReactNode[]) => (
  <ul>
    {points.map((point, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the texts never change
      <li key={index}>{point}</li>
    ))}
  </ul>
)

export const helpTopics = {
  drawing: {
    title: 'Drawing',
    body: list(
      <>
        Pick the <b>surface</b> first. It sets the colour on the map and what UE5 builds there.
      </>,
      <>
        Click to add points; a dashed line shows where the next one would go. Finish by clicking the
        first point, by double-clicking or with <b>Enter</b>. <b>Backspace</b> drops the last point,{' '}
        <b>Esc</b> abandons the shape.
      </>,
      <>
        Settings under <b>Applied to new shapes</b> become the defaults of the shapes you draw next.
        They clear when you change the surface.
      </>,
      <>
        Sand, lakes, rivers and oceans carry a <b>Dig Profile</b>, filled in with the importer’s
        preset. One that you edit stays with its shape.
      </>,
      <>With several shapes of one surface selected, a setting applies to all of them.</>,
      <>
        Tees carry <b>Flatten</b>, paths and rivers <b>Smoothing</b>. Both start on the importer’s
        defaults, and each can be switched off for a single shape.
      </>,
      <>
        Tree areas take a <b>Tree Spacing</b> (smaller is denser) and <b>Tree Types</b>: the
        course’s mix until you edit it, then the shape’s own species, weights and variants.
      </>,
    ),
  },
  shapeType: {
    title: 'Shape Type',
    body: (
      <>
        <p>What the next shape will be. The surface decides which of the three it can be.</p>
        {list(
          <>
            <b>Polygon</b> or <b>Area</b>: a filled region, such as a green, a bunker, a fairway or
            water.
          </>,
          <>
            <b>Line</b>: a stroked path with a width, such as a cart path, a road, a fence or a
            railway.
          </>,
          <>
            <b>Point</b>: a single position. One click, one tree.
          </>,
        )}
      </>
    ),
  },
  edgeStyle: {
    title: 'Edges (New Shapes)',
    body: (
      <>
        <p>Where the Bezier handles of a new shape start.</p>
        {list(
          <>
            <b>Curved</b>: on the tangents. Traces greens, bunkers, fairways and the ribbons of
            paths and rivers smoothly.
          </>,
          <>
            <b>Straight</b>: on the chords. Gives crisp rectangles, for tee boxes say.
          </>,
          <>
            Every shape is a Bezier either way: you can bend a straight edge later, and flatten a
            curved one.
          </>,
        )}
      </>
    ),
  },
  digProfile: {
    title: 'Dig Profile',
    body: (
      <>
        <p>How UE5 digs the shape into the terrain: bunkers, lakes, rivers and oceans.</p>
        {list(
          <>
            The fields start on the importer’s preset for the surface. Editing any of them gives the
            shape its own copy; <b>Reset</b> returns it to the preset.
          </>,
          <>
            A profile runs from the rim inward: a rolled <b>Lip</b>, a <b>Bank</b> that falls away,
            then a <b>Floor</b>. Distances are measured from the outline in centimetres; depths are
            positive downward.
          </>,
          <>
            The three are points on <i>one</i> curve. Widening the bank also eases the roll over the
            lip, which keeps the dig from creasing.
          </>,
          <>
            <b>Noise</b> and <b>Material</b> shape the band of dirt and the unevenness of the
            surface: the look, not the depth.
          </>,
          <>Each shape keeps its own profile.</>,
        )}
      </>
    ),
  },
  flatten: {
    title: 'Flatten',
    body: (
      <>
        <p>
          After the import, tee boxes are flattened to one height and blended into the terrain
          around them.
        </p>
        {list(
          <>
            The fields start on the importer’s settings. Editing gives this tee its own copy;{' '}
            <b>Reset</b> returns it to the default.
          </>,
          <>
            Untick <b>Enabled</b> to leave this tee on the natural terrain.
          </>,
        )}
      </>
    ),
  },
  smoothing: {
    title: 'Smoothing',
    body: (
      <>
        <p>
          After the import, paths get a light smoothing pass, so that cart paths don’t ride every
          bump. Rivers get a heavier one <i>before</i> their channel is dug, which settles noisy
          creek terrain.
        </p>
        {list(
          <>
            The fields start on the importer’s settings. Editing gives this shape its own copy;{' '}
            <b>Reset</b> returns it to the default.
          </>,
          <>
            Untick <b>Enabled</b> to leave the ground under this shape as it is.
          </>,
        )}
      </>
    ),
  },
  houseSpacing: {
    title: 'House Spacing',
    body: (
      <p>
        The extra gap in metres between neighbouring houses along the line; smaller packs the row
        tighter. Houses face out over the line, the way a row with its back to the street sits. The
        default is <b>5 m</b>.
      </p>
    ),
  },
  houseVariant: {
    title: 'Variant',
    body: (
      <>
        <p>
          The exact building that UE5 puts there, with its footprint (frontage × depth) and its
          storeys. They are grouped by style, the regional looks that the course’s region mixes
          from.
        </p>
        <p>
          <b>Auto</b> lets UE5 choose. A drawn footprint gets the building that fits its size best;
          a single point gets a typical one of its type, weighted by the course’s region.
        </p>
      </>
    ),
  },
  houseScheme: {
    title: 'Colour',
    body: (
      <p>
        The colours of siding, trim and roof. The list shows the schemes that suit the chosen
        variant’s style; <b>Auto</b> picks one from the course’s region.
      </p>
    ),
  },
  boundaryVisuals: {
    title: 'Boundary Marking',
    body: (
      <>
        <p>
          What UE5 draws along the outline: the painted <b>line</b> and the <b>stakes</b>.
          Out-of-bounds lines and hazards draw their own; lakes, rivers and oceans get a hazard line
          around the water by themselves.
        </p>
        {list(
          <>
            Untick either to hide it for this shape alone: line only, stakes only, or neither. The
            boundary still counts in play.
          </>,
          <>
            Overlapping bodies of water share one hazard line. It hides a marking only when every
            body in the group does.
          </>,
        )}
      </>
    ),
  },
  editing: {
    title: 'Editing Shapes',
    body: list(
      <>
        Click to select, drag to move. Click a point, then drag its handles to bend the edges on
        either side.
      </>,
      <>A small shape shows its points once you zoom in.</>,
      <>
        With a shape selected, <b>{'Select All <Surface>'}</b> picks every shape of that surface and{' '}
        <b>Select All in Layer</b> every shape on its layer; the Selected Layer panel has the same
        layer button. Hidden and locked layers are skipped.
      </>,
      <>
        <b>Shift+Click</b> on an edge inserts a point on the curve without moving the shape.
      </>,
      <>
        <b>Delete</b> removes the selected point and refits the curve through the gap.{' '}
        <b>Ctrl/Cmd+Delete</b> leaves the neighbours’ handles as they are.
      </>,
      <>
        The <b>arrow keys</b> nudge the selection by one pixel, with <b>Shift</b> by ten. Press{' '}
        <b>Ctrl</b> once you are dragging to keep the move on one axis.
      </>,
      <>
        <b>Split Shape</b>: select two points of a polygon that are not next to each other, the
        second with <b>Ctrl/Cmd+Click</b>.
      </>,
    ),
  },
  nodes: {
    title: 'Node Types',
    body: (
      <>
        <p>
          How the two handles of a point behave. Points draw as a diamond when they are a corner,
          and as a square when their handles are tied.
        </p>
        {list(
          <>
            <b>Smooth</b> (Shift+S): the handles stay in line, each with its own length. No kink;
            what a traced or imported outline reads as.
          </>,
          <>
            <b>Corner</b> (Shift+C): independent handles and a hard angle, for tee boxes and
            building footprints. A point between two straight edges already is one.
          </>,
          <>
            <b>Even</b> (Shift+Y): in line and of the same length, for the nose of a bunker or the
            ends of an oval green.
          </>,
          <>
            <b>Auto</b> (Shift+A): the handles aim anew at the neighbouring points whenever this
            point or a neighbour moves. Off unless you ask for it; dragging a handle hands control
            back to you and makes the point Smooth.
          </>,
        )}
        <p>
          Moving a point takes its handles along, and straight edges on either side stay straight.
          Press <b>Ctrl</b> once you are dragging to keep the point on one axis.
        </p>
        <p>
          Once you are dragging a handle, <b>Shift</b> moves that side alone, which makes a Corner,
          and <b>Ctrl</b> snaps its angle to 15°. <b>Ctrl+click</b> on a handle pulls it back onto
          its point, which flattens that side only.
        </p>
      </>
    ),
  },
  edges: {
    title: 'Edges',
    body: list(
      <>
        <b>Smooth</b> puts the handles of everything selected back on the tangents.
      </>,
      <>
        <b>Straighten</b> puts them on the chords.
      </>,
      <>Both leave the points where they are.</>,
    ),
  },
  extrude: {
    title: 'Extrude',
    body: (
      <>
        <p>
          Adds a COPY of the selection, grown by the <b>offset</b>, on the surface you pick.
        </p>
        {list(
          <>
            The one-step way to build a border: a fringe around a green, semi-rough around a
            fairway.
          </>,
          <>A negative offset shrinks the copy inward.</>,
          <>
            The copy lands just under its source in the same layer, so that the source stays in
            sight on top of it.
          </>,
          <>Polygons only.</>,
        )}
      </>
    ),
  },
  transform: {
    title: 'Transform',
    body: (
      <>
        <p>
          Applies to everything selected. Press <b>Ctrl/Cmd+A</b> first to move every shape that you
          can edit onto the overlay.
        </p>
        {list(
          <>
            <b>Move</b> and <b>Rotate</b> slide or turn the selection and keep its layout.
          </>,
          <>
            <b>Offset</b> fattens each outline in place by a set distance. Polygons only.
          </>,
          <>
            <b>Scale — Each</b> resizes every shape where it is; <b>Group</b> resizes the selection
            as one, the spaces between included.
          </>,
        )}
      </>
    ),
  },
  lineStroke: {
    title: 'Line Stroke',
    body: list(
      <>
        <b>Stroke Width</b> is the width of the path in metres: how wide UE5 builds the road, path,
        fence or bridge.
      </>,
      <>
        <b>End Cap</b> shapes both ends: <b>Round</b>, <b>Butt</b> (cut flat at the last point) or{' '}
        <b>Square</b> (flat, carried half a width past it).
      </>,
    ),
  },
  layers: {
    title: 'Layers',
    body: list(
      <>
        Layers group shapes, to show, hide and lock them together. They don’t change what UE5
        builds; the surface does.
      </>,
      <>New shapes land on the selected layer, hidden or not.</>,
      <>Drag rows to reorder them. The top of the list draws on top.</>,
      <>
        The shapes of a <b>locked</b> layer can’t be clicked or dragged: the way to trace over an
        import.
      </>,
    ),
  },
  holeElements: {
    title: 'Placing Tees, Aim and Pins',
    body: (
      <>
        <p>
          A hole has three kinds of marker, all placed the same way: press <b>+ Add</b> on the hole,
          then click the map.
        </p>
        {list(
          <>
            <b>Tees</b>: one for each set of tees on the <b>Tees & yardages</b> step.
          </>,
          <>
            <b>Aim</b>: one for each hole, the dogleg or landing point. The yardage of a par 4 or 5
            is tee to aim plus aim to pin.
          </>,
          <>
            <b>Pins</b>: up to four, each with its own day, Thursday to Sunday, and a front, middle
            or back position if you like. A practice facility can have any number.
          </>,
        )}
        <p>
          Drag a marker to move it; the <b>×</b> on its row removes it. <b>Esc</b> cancels a
          placement you started.
        </p>
      </>
    ),
  },
  pins: {
    title: 'Pins',
    body: (
      <>
        <p>
          Each pin can carry a <b>day</b> (Thursday to Sunday) and a <b>position</b> (front, middle
          or back). That is how you write a tournament’s rotation.
        </p>
        {list(
          <>
            The slope beside a pin is read off the course’s heightmap. <b>Green</b> is up to 3°, the
            steepest that tournaments cut a pin on. <b>Amber</b> is steeper: a ball will not sit
            there.
          </>,
          <>Nothing stops you from a steep pin. The colour only informs.</>,
        )}
      </>
    ),
  },
} as const satisfies Record<string, HelpText>

export type HelpTopic = keyof typeof helpTopics
