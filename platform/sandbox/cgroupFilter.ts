/** Numbers that the kernel's interface gives on each kind of processor. */
const ARCHITECTURES: Partial<Record<NodeJS.Architecture, { readonly audit: number; readonly clone: number; readonly unshare: number }>> = {
  x64: { audit: 0xC000_003E, clone: 56, unshare: 272 },
  arm64: { audit: 0xC000_00B7, clone: 220, unshare: 97 },
}
const CLONE3 = 435
const NEW_CGROUP_NAMESPACE = 0x0200_0000
/** Calls in the older form for x64 carry this bit. */
const X32 = 0x4000_0000

const LOAD = 0x20
const IF_EQUAL = 0x15
const IF_AT_LEAST = 0x35
const IF_SET = 0x45
const RETURN = 0x06
const ALLOW = 0x7FFF_0000
const FAIL = 0x0005_0000
const NOT_PERMITTED = 1
const NO_SUCH_CALL = 38

/**
 * A filter for system calls by which nobody in a sandbox gets a cgroup namespace of their own. With one they could mount
 * the control files of the group that they share with this process, and end it or all else that the person runs.
 */
export function cgroupFilter(): Buffer | undefined {
  const numbers = ARCHITECTURES[process.arch]
  if (!numbers) return undefined
  // Each step: what to do, how many steps to skip if it is so and if it isn't, and the value.
  const steps = [
    [LOAD, 0, 0, 4],
    [IF_EQUAL, 0, 8, numbers.audit],
    [LOAD, 0, 0, 0],
    [IF_AT_LEAST, 6, 0, X32],
    // Its arguments lie where no filter sees them; programs then use the older call.
    [IF_EQUAL, 6, 0, CLONE3],
    [IF_EQUAL, 1, 0, numbers.clone],
    [IF_EQUAL, 0, 2, numbers.unshare],
    [LOAD, 0, 0, 16],
    [IF_SET, 1, 0, NEW_CGROUP_NAMESPACE],
    [RETURN, 0, 0, ALLOW],
    [RETURN, 0, 0, FAIL | NOT_PERMITTED],
    [RETURN, 0, 0, FAIL | NO_SUCH_CALL],
  ] as const
  const filter = Buffer.alloc(steps.length * 8)
  steps.forEach(([code, ifSo, ifNot, value], index) => {
    filter.writeUInt16LE(code, index * 8)
    filter.writeUInt8(ifSo, index * 8 + 2)
    filter.writeUInt8(ifNot, index * 8 + 3)
    filter.writeUInt32LE(value, index * 8 + 4)
  })
  return filter
}
