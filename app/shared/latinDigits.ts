const DIGIT = /\p{Nd}/u

/** Keyboards for Arabic and Persian type digits of their own, and those for Japanese mostly wide ones. */
export const latinDigits = (text: string) =>
  text.replace(/(?!\d)\p{Nd}/gu, (digit) => {
    const place = digit.codePointAt(0) ?? 0
    // The digits of a script follow one another, from its zero on.
    let value = 0
    while (DIGIT.test(String.fromCodePoint(place - value - 1))) value++
    return String(value % 10)
  })
