import { dayLabel, type Day } from '@window/journal/dateLabels'
import { entryDays } from '@window/journal/entryDays'
import type { MediaFile } from '@window/journal/tiles/mediaSources'
import { useEntriesAnswer } from '@window/journal/useEntriesAnswer'

/** Names each file by its entry's day, or by the month until the days of all entries have been read. */
export function useFileNames(areDaysWanted: () => boolean) {
  const days = useEntriesAnswer(
    async (journal) =>
      areDaysWanted()
        ? new Map((await entryDays.ask(journal)).map((day) => [day.id, day]))
        : undefined,
    [areDaysWanted],
  )
  return (file: MediaFile, dayOfMonth: Day): string => {
    const day = days.value?.get(file.jId)
    return day
      ? dayLabel(day, { dateStyle: 'long' })
      : dayLabel(dayOfMonth, { month: 'long', year: 'numeric' })
  }
}
