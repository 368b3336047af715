const ROWS_IN_PART = 50

/**
 * The rows of a list that may be long, in parts that the page can leave out as long as nobody sees them, and remove as
 * one. The style sheet says how high a part is.
 */
export const inParts = <Row>(rows: Row[], size = ROWS_IN_PART): Row[][] =>
  Array.from({ length: Math.ceil(rows.length / size) }, (_, at) =>
    rows.slice(at * size, (at + 1) * size),
  )
