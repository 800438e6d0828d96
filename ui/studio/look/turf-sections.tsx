import type { CourseStyle } from '../../../course/catalogs/look/course-look'
import { turfSurfaces } from '../../../course/catalogs/look/look-choices'
import { LookSection } from './look-section'
import { LookSlider } from './look-slider'
import { TurfPreview } from './turf-preview'
import styles from './whole-course-look-panel.module.css'

type TurfSlider = {
  name: string
  prefix: string
  min: number
  minWord: string
  maxWord: string
  title(what: string): string
}

const turfSliders: readonly TurfSlider[] = [
  {
    name: 'Dryness',
    prefix: 'surfaceDryness:',
    min: 0,
    minWord: 'lush',
    maxWord: 'dormant',
    title: what =>
      `How watered ${what} look: lush and green at the left, dormant straw at the right`,
  },
  {
    name: 'Warmth',
    prefix: 'surfaceWarmth:',
    min: -1,
    minWord: 'cool',
    maxWord: 'warm',
    title: what =>
      `The green of ${what}: cool blue-green at the left, warm yellow-green at the right`,
  },
]

type TurfSectionsProps = {
  look: CourseStyle
  /** The draft's own values. */
  changes: CourseStyle
  setLook(fields: CourseStyle): void
}

const numberAt = (look: CourseStyle, key: string) => Number(look[key] ?? 0) || 0
/** Sums of 0.05 would not come out as short. */
const textOf = (value: number) => String(Math.round(value * 20) / 20)

export function TurfSections({ look, changes, setLook }: TurfSectionsProps) {
  const isChanged = (ids: readonly string[]) =>
    turfSliders.some(({ prefix }) => ids.some(id => changes[prefix + id] !== undefined))
  const allIds = turfSurfaces.map(({ id }) => id)
  return (
    <>
      <LookSection title="Whole course" changed={isChanged(allIds)}>
        <div className={styles.sliders}>
          {turfSliders.map(slider => {
            const values = allIds.map(id => numberAt(look, slider.prefix + id))
            const mixed = values.some(value => value !== values[0])
            const apart = mixed ? '; they are set apart now (Mixed)' : ''
            return (
              <TurfLookSlider
                key={slider.name}
                slider={slider}
                section="Whole course"
                title={`${slider.title('every surface')}. Sets every surface below${apart}.`}
                value={mixed ? 0 : values[0]!}
                mixed={mixed}
                onSet={value =>
                  setLook(Object.fromEntries(allIds.map(id => [slider.prefix + id, textOf(value)])))
                }
              />
            )
          })}
        </div>
      </LookSection>
      {turfSurfaces.map(surface => {
        const { id, label } = surface
        return (
          <LookSection key={id} title={label} changed={isChanged([id])}>
            <div className={styles.turf}>
              <TurfPreview
                surface={surface}
                dryness={numberAt(look, `surfaceDryness:${id}`)}
                warmth={numberAt(look, `surfaceWarmth:${id}`)}
              />
              <div className={styles.sliders}>
                {turfSliders.map(slider => (
                  <TurfLookSlider
                    key={slider.name}
                    slider={slider}
                    section={label}
                    title={slider.title(`the ${label.toLowerCase()}`)}
                    value={numberAt(look, slider.prefix + id)}
                    onSet={value => setLook({ [slider.prefix + id]: textOf(value) })}
                  />
                ))}
              </div>
            </div>
          </LookSection>
        )
      })}
    </>
  )
}

type TurfLookSliderProps = {
  slider: TurfSlider
  section: string
  title: string
  value: number
  mixed?: boolean
  onSet(value: number): void
}

const TurfLookSlider = ({ slider, section, ...rest }: TurfLookSliderProps) => (
  <LookSlider
    {...rest}
    label={slider.name}
    name={`${section} ${slider.name.toLowerCase()}`}
    min={slider.min}
    max={1}
    step={0.05}
    scale={100}
    unit="%"
    minWord={slider.minWord}
    maxWord={slider.maxWord}
    live
    tall
  />
)
