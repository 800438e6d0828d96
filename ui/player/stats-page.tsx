export { StatsPage as default } from './stats/stats-page'
