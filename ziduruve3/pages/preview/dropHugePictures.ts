import { isDrawable } from '@shared/html/isDrawable'

/** Leaves pictures whose data lie in the text out of it, if drawing them would hold the window up. */
export async function dropHugePictures(content: Element): Promise<void> {
  const attributes = [...content.querySelectorAll('img, source, video')].flatMap((element) =>
    ['src', 'srcset', 'poster'].flatMap((name) => element.getAttributeNode(name) ?? []),
  )
  await Promise.all(
    attributes.map(async (attribute) => {
      const addresses = attribute.value.split(/\s+/).filter((part) => /^data:image/i.test(part))
      const verdicts = addresses.map((address) => isDrawable(address, new Image()))
      if ((await Promise.all(verdicts)).includes(false))
        attribute.ownerElement?.removeAttributeNode(attribute)
    }),
  )
}
