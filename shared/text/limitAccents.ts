/** No letter has as many, and the time that it takes to order or to draw them grows with their square. */
const MARKS_IN_A_ROW = /(\p{M}{20})\p{M}+/gu

export const limitAccents = (text: string) => text.replace(MARKS_IN_A_ROW, '$1')
