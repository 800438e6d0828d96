/** Whether a key is still held, or only types on in the same field. Enter, Tab and arrows begin something new. */
const goesOn = ({ target, key, repeat }: KeyboardEvent) =>
  repeat ||
  (!/^(Enter|Tab|Arrow.*)$/.test(key) &&
    (target instanceof HTMLTextAreaElement ||
      (target instanceof HTMLInputElement && /^(text|search|number|url|tel)$/.test(target.type))))

/** Tells when the player begins something new; whoever stops it calls the answer. */
export function followPresses(onPress: () => void): () => void {
  const takeKey = (event: KeyboardEvent) => goesOn(event) || onPress()
  addEventListener('keydown', takeKey, true)
  addEventListener('pointerdown', onPress, true)
  // What comes from the running game meanwhile is no part of the last edit here.
  addEventListener('blur', onPress)
  return () => {
    removeEventListener('keydown', takeKey, true)
    removeEventListener('pointerdown', onPress, true)
    removeEventListener('blur', onPress)
  }
}
