const units = ['B', 'KB', 'MB', 'GB', 'TB']

export function formatBytes(bytes: number): string {
  if (!(bytes > 0)) return '0 B'
  // Math.log(1024 ** n) / Math.log(1024) can fall just short of n; log2 is exact there.
  const unit = Math.max(0, Math.min(4, Math.floor(Math.log2(bytes) / 10)))
  return `${(bytes / 1024 ** unit).toFixed(unit === 0 ? 0 : 1)} ${units[unit]}`
}
