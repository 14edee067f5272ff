import { limitPieces } from '@shared/text/limitPieces'
import type { Conversion, ConversionMode } from '../../formats/conversion'

/** Reads as much of a text as is drawn in time, and shows the rest plainly below it. */
export async function readLimited<Metadata>(
  convert: (text: string, mode: ConversionMode) => Promise<Conversion<Metadata>>,
  text: string,
  format: 'html' | 'md',
  mode: ConversionMode,
): Promise<Conversion<Metadata>> {
  const { drawn, rest } = limitPieces(text, format)
  const { value, metadata } = await convert(drawn, mode)
  return { value: value + rest, metadata }
}
