import { getSession } from '../../frame/session'

/** Opens in the game what the server has just begun, unless another player took over meanwhile. */
export async function launchWhenBegun<Begun>(
  beginning: Promise<Begun>,
  play: (begun: Begun) => Promise<unknown>,
): Promise<void> {
  const player = getSession()?.user.id
  const begun = await beginning
  if (getSession()?.user.id === player) await play(begun)
}
