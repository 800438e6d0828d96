import { useEffect, useId, useRef, useState } from 'react'
import { decimalsOf } from './decimals-of'
import styles from './look-controls.module.css'

export type LookSliderProps = {
  label: string
  /** What the track is called, if not by its label. */
  name?: string
  title?: string
  value: number
  min: number
  max: number
  step: number
  /** Numbers are shown times this. */
  scale?: number
  unit?: string
  minWord?: string
  maxWord?: string
  /** Sets while it moves, and not only where it is left. */
  live?: boolean
  tall?: boolean
  /** Stands for several values that differ. */
  mixed?: boolean
  onSet(value: number): void
}

/** A value set is shown at once. One that is refused springs back after this. */
const refusedAfterMs = 1000
const isSame = (a: number, b: number) => Math.abs(a - b) < 1e-9

export function LookSlider(props: LookSliderProps) {
  const { label, name = label, title, value, min, max, step, scale = 1, unit = '' } = props
  const { minWord, maxWord, live = false, tall = false, mixed = false, onSet } = props
  const id = useId()
  /** Where the thumb is until `value` has come there, which takes a while on a large course. */
  const [moving, setMoving] = useState<number | null>(null)
  const [valueBefore, setValueBefore] = useState(value)
  if (value !== valueBefore) {
    setValueBefore(value)
    if (moving !== null && isSame(moving, value)) setMoving(null)
  }
  const refusal = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(refusal.current), [])
  /** A slider that focus only passes over must not give several shapes one value. */
  const isTouched = useRef(false)
  const shown = moving ?? value
  const decimals = decimalsOf(Number((step * scale).toPrecision(12)))
  const words = (number: number) => (number * scale).toFixed(decimals)

  const report = (next: number) => {
    if (Number.isFinite(next) && (mixed || !isSame(next, value))) onSet(next)
  }
  const finish = (input: HTMLInputElement) => {
    if (!isTouched.current) return
    isTouched.current = false
    const left = Number(input.value)
    if (!live) report(left)
    if (isSame(left, value)) setMoving(null)
    else refusal.current = setTimeout(() => setMoving(null), refusedAfterMs)
  }
  return (
    <div className={styles.slider} title={title} data-tall={tall || undefined}>
      <label htmlFor={id}>{label}</label>
      <output htmlFor={id} aria-label={`${name} value`} aria-live="off">
        {mixed && moving === null ? 'Mixed' : `${words(shown)}${unit && ` ${unit}`}`}
      </output>
      <input
        id={id}
        type="range"
        aria-label={name}
        min={min}
        max={max}
        step={step}
        value={shown}
        onPointerDown={() => {
          isTouched.current = true
        }}
        onChange={({ target }) => {
          isTouched.current = true
          clearTimeout(refusal.current)
          const next = snapped(Number(target.value), props)
          setMoving(next)
          if (live) report(next)
        }}
        onPointerUp={event => finish(event.currentTarget)}
        onKeyUp={event => finish(event.currentTarget)}
        onBlur={event => finish(event.currentTarget)}
      />
      <small>{`${words(min)}${unit}${minWord ? ` ${minWord}` : ''}`}</small>
      <small>{`${words(max)}${unit}${maxWord ? ` ${maxWord}` : ''}`}</small>
    </div>
  )
}

function snapped(value: number, { min, max, step }: LookSliderProps): number {
  const steps = Math.round((Math.min(max, Math.max(min, value)) - min) / step)
  return Number((min + steps * step).toFixed(decimalsOf(step) + 2))
}
