import { config } from 'zod'

// Pages and workers take zod from here: their content policy reports its try at `eval`.
config({ jitless: true })

export { z } from 'zod'
