/**
 * Where the product is at home on the web, set by whoever publishes a build. Without it a report names its repository
 * itself: it must never go to a place that nobody has claimed for the product.
 */
export const PRODUCT_REPOSITORY = ''
export const PRODUCT_WEBSITE: string | undefined = undefined
/** The HTTPS folder of "release.json". Without it the application looks for no updates. */
export const PRODUCT_UPDATES: string | undefined = undefined
