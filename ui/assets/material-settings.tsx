/*
 * Lets the player set how one material of a model is drawn, lit and played. It keeps no state: the
 * current choice comes in as a prop, and each control hands a complete new choice to onChange. The
 * option lists are built once, from the tables of the course's custom assets. Some choices lock
 * others: translucent fixes the shading model, and foliage fixes what the ball plays.
 */
import {
  type BlendMode,
  blendModes,
  type CollisionMaterial,
  type CollisionSurface,
  collisionMaterials,
  shadingModels,
} from '../../course/sources/map/custom-assets'
import { Button } from '../kit/button'
import { SelectField } from '../kit/select-field'
import type { ConvertedMaterial, MaterialChoice } from './convert/convert-types'
import styles from './material-settings.module.css'
import { optionOf, surfaceOptions } from './surface-options'

type MaterialSettingsProps = {
  /**
   * Read here only for its name; what the controls show comes from `choice`.
   */
  material: ConvertedMaterial
  choice: MaterialChoice
  /** What the whole asset plays as. */
  assetSurface: CollisionSurface
  onChange: (choice: MaterialChoice) => void
}

/**
 * Object.keys gives plain strings, and the cast brings the literal keys back. It holds as long as
 * a table has no keys beyond its type.
 */
const keysOf = <Key extends string>(table: Record<Key, unknown>) => Object.keys(table) as Key[]
const blendModeOptions = keysOf(blendModes).map(optionOf(blendModes))
const shadingModelOptions = keysOf(shadingModels).map(optionOf(shadingModels))

export function MaterialSettings(props: MaterialSettingsProps) {
  const { material, choice, assetSurface, onChange } = props
  const name = material.name || 'unnamed material'
  const { blendMode, shadingModel, twoSided, surfaceType } = choice
  // Picking translucent also writes defaultLit in the same change, and the shading select is then
  // locked. Going back to another blend mode leaves defaultLit in place, since the earlier model
  // isn't kept.
  const isTranslucent = blendMode === 'translucent'
  // Foliage shows 'none' as its surface without changing the stored surfaceType, so the earlier
  // surface is back once the player leaves foliage.
  const isFoliage = shadingModel === 'twoSidedFoliage' && !isTranslucent
  // Each control names only what it changes. The changes are spread last, so they win over the
  // choice of this render.
  const change = (changes: Partial<MaterialChoice>) => onChange({ ...choice, ...changes })
  // The select works with strings, so '' stands for a null surfaceType: it is turned into '' for
  // the value, and back into null in onChange.
  const asTheAsset = {
    value: '',
    label: `As the asset (${collisionMaterials[assetSurface].label})`,
    hint: 'Whatever the whole asset plays as',
  }

  return (
    <section className={styles.material} aria-label={`Material ${name}`}>
      <h4 className={styles.name}>{material.name || 'Unnamed'}</h4>
      <div className={styles.choices}>
        <Choice
          label="Blend mode"
          hint="How the game draws it: solid, cut out by its alpha, or see-through"
        >
          <SelectField
            aria-label={`Blend mode of ${name}`}
            options={blendModeOptions}
            value={blendMode}
            onChange={value =>
              change({
                blendMode: value as BlendMode,
                ...(value === 'translucent' && { shadingModel: 'defaultLit' }),
              })
            }
          />
        </Choice>
        <Choice
          label="Shading model"
          hint="How it is lit: like any surface, or as leaves and grass, lit on both sides and moving in the wind"
        >
          <SelectField
            aria-label={`Shading model of ${name}`}
            options={shadingModelOptions}
            value={shadingModel}
            disabled={isTranslucent}
            onChange={shadingModel => change({ shadingModel })}
          />
        </Choice>
        <Choice
          label="Ball plays it as"
          hint={
            isFoliage
              ? 'Foliage never collides: the ball passes through leaves'
              : 'The bounce and roll the ball gets off this part of the asset'
          }
        >
          <SelectField
            aria-label={`What the ball plays ${name} as`}
            options={[asTheAsset, ...surfaceOptions, optionOf(collisionMaterials)('none')]}
            value={isFoliage ? 'none' : (surfaceType ?? '')}
            disabled={isFoliage}
            onChange={value => change({ surfaceType: (value || null) as CollisionMaterial | null })}
          />
        </Choice>
        <Choice
          label="Sides"
          hint="Two sided draws its back faces too, so a single sheet (a sign, a leaf) shows from both sides"
        >
          <Button
            size="sm"
            aria-label={`Two sided: ${name}`}
            aria-pressed={twoSided}
            onClick={() => change({ twoSided: !twoSided })}
          >
            {twoSided ? 'Two sided' : 'Front only'}
          </Button>
        </Choice>
      </div>
    </section>
  )
}

/**
 * Sets a caption beside a control and shows the hint as a tooltip over both. The caption is a
 * plain span that isn't tied to the control, so the control passed in needs an aria-label of its
 * own.
 */
function Choice({
  label,
  hint,
  children,
}: {
  label: string
  hint: string
  children: React.ReactNode
}) {
  return (
    <div className={styles.choice} title={hint}>
      <span className={styles.label}>{label}</span>
      {children}
    </div>
  )
}
