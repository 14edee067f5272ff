/**
 * An entry's attachments in the order in which it names them, the others last. Only that order
 * is the writer's: the files that bring them keep none.
 */
export function inNamedOrder<Attachment>(
  attachments: Attachment[],
  named: readonly unknown[],
  nameOf: (attachment: Attachment) => string,
): Attachment[] {
  const places = new Map(named.map((name, place) => [name, place]))
  const placeOf = (attachment: Attachment) => places.get(nameOf(attachment)) ?? named.length
  return attachments.toSorted((a, b) => placeOf(a) - placeOf(b))
}
