/** How high a placed tree may be, in metres. */
export const treeHeightRange = { min: 0.2, max: 60 } as const

export const rockSizeLimits = { minDiameterM: 0.3, maxDiameterM: 20, maxHeightM: 15 } as const
