/** A document that only opens with a password. */
export class PasswordError extends Error {}
