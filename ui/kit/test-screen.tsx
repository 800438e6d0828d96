import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'

/** For tests: draws elements into the document and works them as a person would. */
export async function openScreen(element: ReactNode) {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  document.body.replaceChildren()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const show = (next: ReactNode) => act(async () => root.render(next))
  await show(element)

  const find = (selector: string) => {
    const found = document.querySelector<HTMLElement>(selector)
    if (!found) throw new Error(`nothing on the screen matches ${selector}`)
    return found
  }

  return {
    show,
    find,
    close: () => act(async () => root.unmount()),
    text: () => document.body.textContent ?? '',
    button(name: string) {
      const found = [...document.querySelectorAll('button')].find(one => one.textContent === name)
      if (!found) throw new Error(`no button "${name}"`)
      return found
    },
    focus: (target: HTMLElement) => act(async () => target.focus()),
    click: (target: Element) =>
      act(async () => {
        target.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, button: 0 }))
        if (target instanceof HTMLElement) target.click()
      }),
    press: (key: string) =>
      act(async () => {
        const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
        ;(document.activeElement ?? document.body).dispatchEvent(event)
      }),
    type: (target: Element, text: string) =>
      act(async () => {
        // React overlooks a value that is set through the element itself.
        const proto = Object.getPrototypeOf(target)
        Object.getOwnPropertyDescriptor(proto, 'value')?.set?.call(target, text)
        target.dispatchEvent(new Event('input', { bubbles: true }))
      }),
  }
}
