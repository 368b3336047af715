/** Model turns after which a run that kept to its plan was hard enough to learn from. */
export const DRAFT_MIN_TURNS = 15
