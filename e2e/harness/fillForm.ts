import { expect, type Locator } from '@playwright/test'

/** A form's first field takes the focus when it comes into view, even in the middle of a fill. */
export async function fillForm(...fields: [Locator, string][]): Promise<void> {
  await expect(async () => {
    for (const [field, value] of fields) await field.fill(value)
    for (const [field, value] of fields) expect(await field.inputValue()).toBe(value)
  }).toPass({ timeout: 60_000 })
}
