/** The address of a picture that only the program or page from which it was copied can read. */
export const UNREACHABLE = /^(?:file|blob|cid):/i
