/** 75.5 reads "1:15.50". */
export function formatClipTime(seconds: number): string {
  const time = Number.isFinite(seconds) && seconds > 0 ? seconds : 0
  // Whole hundredths first, or 59.999 would read "0:60.00".
  const hundredths = Math.round(time * 100)
  const minutes = Math.floor(hundredths / 6000)
  return `${minutes}:${((hundredths % 6000) / 100).toFixed(2).padStart(5, '0')}`
}
