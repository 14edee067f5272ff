const STORAGE_KEY = 'rideva_zuzo_unanswered_message'

/**
 * The id of the message that was being sent last, until the service has answered. A window that ends
 * meanwhile leaves its text in the composer, and the next one learns here whether it has arrived.
 */
export const unansweredMessage = {
  get id(): string | null {
    return localStorage.getItem(STORAGE_KEY)
  },

  note(id: string): void {
    try {
      localStorage.setItem(STORAGE_KEY, id)
    } catch {
      // Without storage, the writer has to see for himself.
    }
  },

  forget(): void {
    localStorage.removeItem(STORAGE_KEY)
  },
}
