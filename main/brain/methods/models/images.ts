/*
 * Hands requests for image models unchanged to the image service of this brain.
 */
import { services as imagesOf } from '../../services/images/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'models.images': (page) => imagesOf(brain).models(page),
}))
