import { JournalDatabase } from '@shared/journal/database'
import { CHANGES, FollowedDatabase } from '@shared/journal/followedDatabase'
import type { EntityTable, Table } from 'dexie'

/** The writing program the user is enrolled in; the table holds at most one. */
export interface CoachEnrollment {
  programId: string
  /** The program as the coach service sent it, of which the timeline reads these fields. */
  programData: { name: string; duration?: number; bgColor?: string; author?: { name?: string } }
  /** One line a day. */
  text: string[]
  endDate: Date
}

export interface OfflineTemplate {
  id: number
  name: string
  content: string
  contentType: string
  updatedAt: Date | string
}

export interface SavedPlace {
  address: string
  lat: number
  lng: number
}

class CoachDatabase extends FollowedDatabase {
  declare programs: Table<CoachEnrollment, string>

  constructor() {
    super('coach')
    this.version(1).stores({ programs: 'programId' })
  }
}

class MiscDatabase extends FollowedDatabase {
  declare templates: EntityTable<OfflineTemplate, 'id'>
  declare places: Table<SavedPlace, number>

  constructor() {
    super('misc')
    this.version(1).stores({ templates: '++id, name', places: '++, [address+lat+lng]' })
  }
}

export const db = new JournalDatabase()
export const coachDb = new CoachDatabase()
export const miscDb = new MiscDatabase()

/** Deletes the three databases and leaves empty ones in their place. */
export async function deleteDatabases(): Promise<void> {
  for (const database of [db, coachDb, miscDb]) {
    await database.delete({ disableAutoOpen: false })
    // Live queries do not notice a deleted database and would go on showing its rows.
    const tables = database.tables.filter(({ name }) => name !== CHANGES)
    await Promise.all(tables.map((table) => table.clear()))
  }
}

/** Replaces the template of the same name, if there is one. */
export async function saveOfflineTemplate(template: Omit<OfflineTemplate, 'id'>): Promise<void> {
  const { templates } = miscDb
  await miscDb.transaction('rw', templates, async () => {
    const kept = await templates.get({ name: template.name })
    await (kept ? templates.put({ ...template, id: kept.id }) : templates.add({ ...template }))
  })
}

export async function savePlace({ address, lat, lng }: SavedPlace): Promise<void> {
  const { places } = miscDb
  await miscDb.transaction('rw', places, async () => {
    if (!(await places.get({ address, lat, lng }))) await places.add({ address, lat, lng })
  })
}

export async function deletePlace({ address, lat, lng }: SavedPlace): Promise<void> {
  await miscDb.places.where({ address, lat, lng }).delete()
}
