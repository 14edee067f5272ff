/*
 * Checks that `parseDateRange` reads back what `formatDateRange` writes in each locale, and how it
 * treats texts with other separators, digits, orders and calendars.
 */
import { localeCodes } from '@i18n/locales'
import { expect, test } from 'vitest'
import { formatDateRange, parseDateRange } from './dateText'

/**
 * Months count from zero, so these are 1 January and 31 December.
 */
const YEAR = [new Date(2024, 0, 1), new Date(2024, 11, 31)]

test.each(localeCodes)('reads in %s what it writes', (locale) => {
  expect(parseDateRange(locale, formatDateRange(locale, YEAR))).toEqual(YEAR)
})

// Thai 2567 less 543 gives 2024. `30.02.2024` is refused because `Date` rolls it over to 1 March,
// whose month no longer matches, and `1/1/24` because its year is below 1000.
test.each([
  ['he', '01.01.2024 - 31.12.2024', YEAR],
  ['ar', '01.01.2024 - 31.12.2024', YEAR],
  ['ar', '٠١/٠١/٢٠٢٤ - ٣١/١٢/٢٠٢٤', YEAR],
  ['en', '1/1/2024–12/31/2024', YEAR],
  ['en', '2024-01-01 - 2024-12-31', YEAR],
  ['en', '12/31/2024 - 1/1/2024', YEAR],
  ['ko', '2024. 1. 1. - 2024. 12. 31.', YEAR],
  ['th', '1/1/2567 - 31/12/2567', YEAR],
  ['de', '1.1.2024', YEAR.slice(0, 1)],
  ['en', '01/01/2024 - ', undefined],
  ['en', '31/12/2024', undefined],
  ['de', '30.02.2024', undefined],
  ['en', 'January 1, 2024', undefined],
  ['en', '1/1/24', undefined],
  ['en', '', undefined],
])('reads in %s the range %j', (locale, text, dates) => {
  expect(parseDateRange(locale, text)).toEqual(dates)
})
