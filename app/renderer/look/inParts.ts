const ROWS_IN_PART = 50

/**
 * The rows of a list that may be long, in parts that the page can leave out as long as nobody sees them, and remove as
 * one. The style sheet says how high a part is.
 */
export const inParts = <Row>(rows: Row[]): Row[][] =>
  Array.from({ length: Math.ceil(rows.length / ROWS_IN_PART) }, (_, at) =>
    rows.slice(at * ROWS_IN_PART, (at + 1) * ROWS_IN_PART),
  )
