/** The digits after the point in the number's shortest text. */
export const decimalsOf = (number: number) => String(number).split('.')[1]?.length ?? 0
