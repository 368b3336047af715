/** The user reads this wherever something fails because they have not unlocked their keyring. */
export const SECRETS_LOCKED =
  'Secure key storage is unavailable: unlock your keyring and try again.'
