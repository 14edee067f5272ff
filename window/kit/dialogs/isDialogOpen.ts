/** What lies beneath an open dialog takes no commands. */
export const isDialogOpen = (): boolean =>
  document.querySelector('.v-dialog.v-overlay--active') !== null
