/** As readers look tags up: "family" comes before "Work", and "trip 9" before "trip 10". */
export const { compare: compareTitles } = new Intl.Collator(undefined, { numeric: true })
