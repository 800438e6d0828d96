/**
 * What lies above what. Pages keep their own layers below `tour`, which points at them; a dialog that
 * opens meanwhile can be used.
 * A message shows above every dialog. What the player has opened just now, be it the menu of a
 * select within a dialog or that of the account, lies above the messages too.
 */
export const stackingOrder = {
  tour: 900,
  dialog: 1000,
  confirm: 2000,
  toast: 3000,
  menu: 4000,
} as const
