// The user's logins, and the rules for their names and windows.

export { normalizeName } from '../../shared/sameName'
export * from '../state/credentials/credentials'
export { namesTextFrom, plannerIndexFrom } from '../state/credentials/loginBlocks'
export { samePin } from '../state/credentials/loginPins'
