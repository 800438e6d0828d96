export function FooterStatusBar() {
  return null
}
