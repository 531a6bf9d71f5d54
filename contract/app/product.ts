/** Where the product is at home on the web. A build of one's own names its own places here. */
export const PRODUCT_REPOSITORY = 'veskbot/veskbot'
export const PRODUCT_WEBSITE = `https://github.com/${PRODUCT_REPOSITORY}`
