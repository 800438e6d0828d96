import { type ReactNode, useRef, useState } from 'react'
import Select, {
  type InputActionMeta,
  type Props,
  type SelectInstance,
  type StylesConfig,
} from 'react-select'
import CreatableSelect from 'react-select/creatable'
import { useFieldControl } from './field'
import { flattenOptionGroups, type SelectGroup, type SelectOption } from './select-options'
import { stackingOrder } from './stacking-order'

type Size = 'xs' | 'sm' | 'md'
type Variant = 'field' | 'toolbar' | 'inline'

type PlatformProps = Props<SelectOption, false, SelectGroup>

export type SelectFieldProps<Value extends string> = Omit<
  PlatformProps,
  'value' | 'options' | 'onChange' | 'isDisabled' | 'isMulti' | 'placeholder' | 'styles'
> & {
  value?: Value | null
  options: readonly (SelectOption | SelectGroup)[]
  onChange: (value: Value) => void
  disabled?: boolean
  placeholder?: ReactNode
  /** Values that stay in the list whatever is typed. */
  alwaysShow?: readonly string[]
  /** Typed text that is no option can be chosen too. */
  creatable?: boolean
  /** Opening the list puts the chosen text into the input, to be changed instead of typed anew. */
  editable?: boolean
  size?: Size
  variant?: Variant
}

const sizes = {
  xs: { height: 30, text: '0.75rem', side: '0.5rem' },
  sm: { height: 32, text: '0.75rem', side: '0.5rem' },
  md: { height: 38, text: '0.875rem', side: '0.75rem' },
} as const satisfies Record<Size, object>

export function SelectField<Value extends string>({
  value,
  options,
  onChange,
  disabled = false,
  placeholder = 'Select…',
  isSearchable = true,
  alwaysShow,
  creatable = false,
  editable = false,
  size = 'sm',
  variant = 'field',
  onInputChange,
  onMenuOpen,
  ...rest
}: SelectFieldProps<Value>) {
  const field = useFieldControl()
  const control = useRef<SelectInstance<SelectOption, false, SelectGroup>>(null)
  const [typed, setTyped] = useState('')
  const flat = flattenOptionGroups(options)
  const chosen =
    flat.find(option => option.value === value) ??
    (creatable && value ? { value, label: value } : null)

  const shared: PlatformProps = {
    inputId: field.id,
    'aria-invalid': field['aria-invalid'],
    ...rest,
    classNamePrefix: 'form-select',
    value: chosen,
    options,
    isDisabled: disabled,
    placeholder,
    isSearchable,
    backspaceRemovesValue: false,
    styles: selectStyles(size, variant),
    formatOptionLabel: ({ label, hint }) => (hint ? <span title={hint}>{label}</span> : label),
    onChange: option => option && onChange(option.value as Value),
    // An answer would replace the text.
    onInputChange: (text, meta) => void onInputChange?.(text, meta),
    onMenuOpen,
    // Enter picks from an open list. Else it would send the form, also while nothing in the list fits.
    onKeyDown(event) {
      const select = control.current
      if (!select || select.state.focusedOption) return
      // Tab picks, too. Before the list is there, it would drop the text that was typed for it.
      if (event.key === 'Tab' && rest.isLoading && select.props.inputValue) event.preventDefault()
      if (event.key !== 'Enter') return
      event.preventDefault()
      if (!select.props.menuIsOpen) select.openMenu('first')
    },
  }

  if (alwaysShow || flat.some(option => option.searchText)) {
    shared.filterOption = ({ data }, input) => {
      const words = input.trim().toLowerCase()
      // The entry that offers the typed text as a new value always matches it.
      if (alwaysShow?.includes(data.value) || '__isNew__' in data) return true
      return [data.label, data.searchText].some(text => text?.toLowerCase().includes(words))
    }
  }

  if (editable && isSearchable) {
    shared.inputValue = typed
    shared.onInputChange = (text: string, meta: InputActionMeta) => {
      setTyped(text)
      onInputChange?.(text, meta)
    }
    shared.onMenuOpen = () => {
      setTyped(chosen?.label ?? '')
      onMenuOpen?.()
    }
    // Until the text is changed the whole list is offered, not only what is chosen already.
    if (typed && typed === chosen?.label) shared.filterOption = () => true
  }

  return creatable ? (
    <CreatableSelect ref={control} {...shared} />
  ) : (
    <Select ref={control} {...shared} />
  )
}

/** For selects that need more than this field. */
export function selectStyles<Option extends SelectOption>(
  size: Size,
  variant: Variant,
): StylesConfig<Option, false, SelectGroup<Option>> {
  const { height, text, side } = sizes[size]
  const background = {
    field: 'var(--control)',
    toolbar: 'var(--raised)',
    inline: 'transparent',
  }[variant]

  return {
    container: (base, { isDisabled }) => ({
      ...base,
      width: '100%',
      fontSize: text,
      opacity: isDisabled ? 0.6 : 1,
      // The platform control ignores the pointer when disabled, and with it the cursor.
      pointerEvents: 'auto',
      cursor: isDisabled ? 'not-allowed' : 'default',
    }),
    control: (base, { isFocused, isDisabled }) => ({
      ...base,
      minHeight: height,
      background,
      borderColor: isFocused ? 'var(--focus)' : 'var(--strong-border)',
      borderRadius: '0.5rem',
      boxShadow: 'none',
      outline: isFocused ? '1px solid var(--focus)' : 'none',
      pointerEvents: isDisabled ? 'none' : 'auto',
      '&:hover': { borderColor: isFocused ? 'var(--focus)' : 'var(--control-border)' },
    }),
    valueContainer: base => ({ ...base, padding: `0 ${side}` }),
    singleValue: base => ({ ...base, margin: 0, color: 'var(--text)' }),
    placeholder: base => ({ ...base, margin: 0, color: 'var(--text-subtle)' }),
    input: base => ({ ...base, margin: 0, padding: 0, color: 'var(--text)' }),
    indicatorSeparator: () => ({ display: 'none' }),
    dropdownIndicator: (base, { isFocused, isDisabled }) => ({
      ...base,
      padding: `0 ${side} 0 0`,
      color: isFocused && !isDisabled ? 'var(--text)' : 'var(--text-subtle)',
      '&:hover': { color: isDisabled ? 'var(--text-subtle)' : 'var(--text)' },
      svg: { width: 16, height: 16 },
    }),
    menu: base => ({
      ...base,
      zIndex: stackingOrder.menu,
      overflow: 'hidden',
      background: 'var(--control)',
      border: '1px solid var(--strong-border)',
      borderRadius: '0.5rem',
      boxShadow: 'var(--shadow)',
    }),
    menuPortal: base => ({
      ...base,
      zIndex: stackingOrder.menu,
      // An open dialog switches the pointer off for everything outside it.
      pointerEvents: 'auto',
    }),
    option: (base, { isSelected, isFocused, isDisabled }) => ({
      ...base,
      fontSize: '0.75rem',
      overflowWrap: 'anywhere',
      background: isDisabled
        ? 'transparent'
        : isSelected
          ? `color-mix(in oklab, var(--accent) ${isFocused ? 12 : 0}%, var(--accent-soft))`
          : isFocused
            ? 'var(--divider)'
            : 'transparent',
      color: isDisabled ? 'var(--text-subtle)' : isSelected ? 'var(--link)' : 'var(--text)',
      cursor: isDisabled ? 'not-allowed' : 'default',
      '&:active': { background: isDisabled ? 'transparent' : 'var(--divider)' },
    }),
    group: base => ({ ...base, padding: 0 }),
    groupHeading: base => ({
      ...base,
      margin: 0,
      padding: '8px 12px 4px',
      color: 'var(--text-subtle)',
      fontSize: '0.75rem',
      fontWeight: 520,
      textTransform: 'none',
    }),
    noOptionsMessage: base => ({ ...base, color: 'var(--text-subtle)', fontSize: '0.75rem' }),
    loadingMessage: base => ({ ...base, color: 'var(--text-subtle)', fontSize: '0.75rem' }),
  }
}
