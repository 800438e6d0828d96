// @vitest-environment happy-dom
import { act, type ComponentProps } from 'react'
import { expect, test } from 'vitest'
import { openScreen } from '../../kit/test-screen'
import { LookSlider } from './look-slider'

async function openSlider(props: Partial<ComponentProps<typeof LookSlider>> = {}) {
  const given: number[] = []
  const screen = await openScreen(
    <LookSlider
      label="Size"
      value={0.5}
      min={0}
      max={1}
      step={0.05}
      onSet={value => given.push(value)}
      {...props}
    />,
  )
  const track = screen.find('input')
  return {
    given,
    shown: () => screen.find('output').textContent,
    move: (value: string) => screen.type(track, value),
    tell: (type: string) =>
      act(async () => track.dispatchEvent(new Event(type, { bubbles: true }))),
  }
}

test('sets once, where it is left', async () => {
  const { given, shown, move, tell } = await openSlider({ scale: 100, unit: '%' })
  await tell('pointerdown')
  for (const value of ['0.55', '0.6', '0.65']) await move(value)
  expect(shown()).toBe('65 %')
  expect(given).toEqual([])
  await tell('pointerup')
  await tell('focusout')
  expect(given).toEqual([0.65])
})

test('goes on from where it was left, also before the value has come there', async () => {
  const { given, shown, move, tell } = await openSlider()
  for (const value of ['0.55', '0.6']) {
    await move(value)
    await tell('keyup')
    expect(shown()).toBe(Number(value).toFixed(2))
  }
  expect(given).toEqual([0.55, 0.6])
})

test('a live one sets while it moves', async () => {
  const { given, move } = await openSlider({ live: true })
  await move('0.55')
  await move('0.6')
  expect(given).toEqual([0.55, 0.6])
})

test('several values become one only when the slider is used', async () => {
  const { given, shown, tell } = await openSlider({ mixed: true })
  expect(shown()).toBe('Mixed')
  await tell('keyup')
  await tell('focusout')
  expect(given).toEqual([])
  await tell('pointerdown')
  await tell('pointerup')
  expect(given).toEqual([0.5])
})
