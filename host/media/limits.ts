/*
 * Turns the shared media size limit from megabytes into bytes.
 */
import { MediaLimits } from '@shared/journal/mediaTypes'

export const MAX_MEDIA_FILE_SIZE = MediaLimits.MAX_MEDIA_FILE_SIZE_MB * 1024 * 1024
