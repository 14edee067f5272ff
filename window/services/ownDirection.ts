/** For the pages that show entries: each paragraph runs in the direction of its own language. */
export const OWN_DIRECTION =
  ':is(p, li, h1, h2, h3, h4, h5, h6, div, blockquote, td, th) { unicode-bidi: plaintext }'
