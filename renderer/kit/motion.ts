/**
 * Tells whether less motion is wanted, as of each call.
 */
const reducedMotion = window.matchMedia('(prefers-reduced-motion: reduce)')

export const prefersReducedMotion = (): boolean => reducedMotion.matches
