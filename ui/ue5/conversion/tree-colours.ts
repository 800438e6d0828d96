import type { Rgb } from './tree-dots-image'

export const treeFill: Rgb = [21, 128, 61]
export const treeEdge: Rgb = [236, 252, 203]
/** Of trees that joining adds, while what it adds is looked at. */
export const addedTreeEdge: Rgb = [244, 114, 182]
