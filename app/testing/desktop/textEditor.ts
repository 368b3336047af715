/** The small text editor of Linux. It saves no umlaut where the user's locale is missing, as in many containers. */
export const TEXT_EDITOR = ['env', 'LC_ALL=C.UTF-8', 'l3afpad'] as const
