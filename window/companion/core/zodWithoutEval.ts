import { z } from 'zod'

// Import this before making a schema: the page's content policy reports zod's try at `eval`.
z.config({ jitless: true })
