import { createSanitizer } from '@shared/html/sanitizer'
import DOMPurify from 'dompurify'

/** The frames share the window's origin: a document's HTML is shown only after this. */
export const sanitizeHtml = createSanitizer(DOMPurify(), document)
