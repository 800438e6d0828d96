export { RangeSessionRoute as default } from './range/range-session-page'
