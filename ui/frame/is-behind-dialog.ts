/** Whether a dialog lies over the page, whose shortcuts then rest. */
export const isBehindDialog = () => document.querySelector('[aria-modal="true"]') !== null
