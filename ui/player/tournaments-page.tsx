export { TournamentsPage as default } from './competitions/tournaments-page'
