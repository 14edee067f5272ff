import { createSanitizer } from '@shared/html/sanitizer'
import DOMPurify from 'dompurify'

/** Whatever goes into `v-html` or `innerHTML` passes through here first. */
export const sanitizeHtml = createSanitizer(DOMPurify(), document)
