// The browser reads a long journal's files while the page is still being put together.
indexedDB.databases().catch(() => {})
