/**
 * The empty export makes this a module that runs nothing.
 */
export {}
