/**
 * Looks out for videos that could go on in a small window of their own. It forgets none that was
 * paused when it left the document, and keeps the whole page around it in memory.
 */
export const UNWANTED_VIDEO_FEATURE = 'AutoPictureInPictureVideoHeuristics'
