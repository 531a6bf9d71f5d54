/** A caller asked for what the store refuses: an unknown id, a forbidden change, a value out of range. */
export class InvalidArgumentError extends TypeError {
  override name = 'InvalidArgumentError'
}

export function refuse(reason: string): never {
  throw new InvalidArgumentError(reason)
}
