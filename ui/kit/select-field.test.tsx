// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { SelectField } from './select-field'
import { openScreen } from './test-screen'

const clubs = [
  { value: 'new-club', label: 'A new club' },
  {
    label: 'Scotland',
    options: [
      { value: 'harbour', label: 'Harbour Links', searchText: 'Port Town' },
      { value: 'quarry', label: 'Old Quarry', isDisabled: true },
    ],
  },
]

async function openSelect(props: Partial<Parameters<typeof SelectField>[0]> = {}) {
  const onChange = vi.fn<(value: string) => void>()
  const draw = (more: typeof props = {}) => (
    <SelectField options={clubs} onChange={onChange} {...props} {...more} />
  )
  const screen = await openScreen(draw())
  const input = screen.find('input')
  await screen.focus(input)
  return {
    ...screen,
    onChange,
    input: input as HTMLInputElement,
    redraw: (more: typeof props) => screen.show(draw(more)),
    listed: () => [...document.querySelectorAll('.form-select__option')].map(o => o.textContent),
  }
}

test('shows the choice that `value` names, in a group too, and the placeholder for a stranger', async () => {
  const select = await openSelect({ value: 'harbour' })
  expect(select.text()).toContain('Harbour Links')
  await select.press('Backspace')
  await select.press('Delete')
  expect(select.onChange).not.toHaveBeenCalled()
  await select.redraw({ value: 'sold' })
  expect(select.text()).toContain('Select…')
  expect(select.onChange).not.toHaveBeenCalled()
})

test('typing finds labels and further words, and keeps what is always shown', async () => {
  // What a caller happens to answer is no text.
  const onInputChange = (_: string, { action }: { action: string }) => action === 'input-change'
  const select = await openSelect({ alwaysShow: ['new-club'], onInputChange })
  await select.type(select.input, ' PORT ')
  expect(select.listed()).toEqual(['A new club', 'Harbour Links'])
  await select.type(select.input, 'quar')
  expect(select.listed()).toEqual(['A new club', 'Old Quarry'])
  await select.type(select.input, 'harb')
  await select.press('ArrowDown')
  await select.press('Enter')
  expect(select.onChange.mock.calls).toEqual([['harbour']])
  await select.focus(select.input)
  await select.press('ArrowDown')
  expect(select.listed()).toHaveLength(3)
})

test('a creatable select takes typed text, an editable one starts from the chosen text', async () => {
  const select = await openSelect({ value: 'harbour', creatable: true, editable: true })
  await select.press('ArrowDown')
  expect(select.input.value).toBe('Harbour Links')
  expect(select.listed()).toContain('A new club')
  await select.type(select.input, 'Harbour Links West')
  await select.press('Enter')
  expect(select.onChange.mock.calls).toEqual([['Harbour Links West']])
  await select.redraw({ value: 'Harbour Links West' })
  expect(select.text()).toContain('Harbour Links West')
})

test('Enter opens a closed list, picks from an open one, and never sends the form around it', async () => {
  const select = await openSelect()
  const isKept = vi.fn((event: KeyboardEvent) => event.defaultPrevented)
  document.body.addEventListener('keydown', isKept)
  await select.press('Enter')
  expect(select.listed()).toHaveLength(3)
  await select.press('Enter')
  expect(select.onChange.mock.calls).toEqual([['new-club']])
  await select.focus(select.input)
  await select.type(select.input, 'no such club')
  await select.press('Enter')
  expect(isKept.mock.results.map(({ value }) => value)).toEqual([true, true, true])
})
