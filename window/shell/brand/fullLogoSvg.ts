import artwork from './logo.svg?raw'

/** The mark and the name, in white. It has no size of its own and fills its element. */
export const fullLogoSvg: string = artwork
