/** What the media tiles have in common. Numbers are pixels; a tile fills its parent by default. */
export interface TileProps {
  /** Above 1, the tile says that it stands for several files. */
  count?: number
  width?: number | string
  height?: number | string
  rounded?: string
}
