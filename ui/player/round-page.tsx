export { RoundPageRoute as default } from './round/round-page'
