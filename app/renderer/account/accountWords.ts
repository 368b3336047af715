import type { AuthState } from '../../shared/records/account'

/** The bar beside the balance is full from here on. */
const FULL_BALANCE_USD = 20

/** The letter on the avatar. */
export const monogramFor = (email: string) => email.trim().charAt(0).toUpperCase() || '?'

/** The last request before the credits run out may cost a little more than is left. */
const amountText = (usd: number) => usd.toFixed(2).replace('-0.00', '0.00')

/** What the avatar and its menu say of the account. */
export const accountWords = (account: AuthState, refreshError = '') => {
  const { signedIn, email } = account
  const balance = signedIn ? account.balanceUsd : null
  const isUnknown = signedIn && balance === null && refreshError !== ''
  return {
    letter: monogramFor(email),
    name: signedIn ? email || 'Your account' : 'Sign in',
    status: signedIn ? `Signed in as ${email || 'your account'}` : 'Not signed in',
    /** Empty while the balance is not known. */
    balance: balance === null ? '' : `$${amountText(balance)}`,
    /** How much of the bar is filled. */
    percent: Math.round(100 * Math.min(Math.max((balance ?? 0) / FULL_BALANCE_USD, 0), 1)),
    note: isUnknown ? `Balance unavailable. ${refreshError}` : '',
  }
}
