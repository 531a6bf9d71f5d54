/*
 * Creates the one highlighter, with lowlight's common set of languages.
 */
import { common, createLowlight } from 'lowlight'

export const lowlight = createLowlight(common)
