import type { MessageKey } from '@window/services/i18n'
import type { Card } from '../catalogue/cards'
import type { CoachCategory } from '../catalogue/records'

/** What sets the listing of programs apart from that of templates. */
export interface Listing {
  icon: string
  overline: MessageKey
  row?: { offset: number; large: boolean }
  placeholder?: { width: number; height: number }
  load(): Promise<{ featured?: Card; categories?: CoachCategory[] } | undefined>
  loadCategory(id: string): Promise<Card[] | undefined>
}
