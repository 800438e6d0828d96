/**
 * What lies above what. Pages keep their own layers below `dialog`.
 * A select's menu must open above the dialog it stands in, and a message is never hidden.
 */
export const stackingOrder = {
  dialog: 1000,
  confirm: 2000,
  menu: 3000,
  toast: 4000,
} as const
