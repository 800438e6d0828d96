export { ChallengesPage as default } from './competitions/challenges-page'
