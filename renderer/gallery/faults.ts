import axe from 'axe-core'

/** What keeps somebody from using the page as it stands, once it has come to rest. */
export async function faults(): Promise<string[]> {
  await rest()
  const { violations } = await axe.run(document.body, { resultTypes: ['violations'], rules: { region: { enabled: false } } })
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target.join(' ')}`))
}

/** One change often begins the next, in the frame after it. */
async function rest(): Promise<void> {
  for (let quietFrames = 0; quietFrames < 2; quietFrames++) {
    await new Promise(requestAnimationFrame)
    const passing = document.getAnimations().filter(({ effect }) => {
      const { progress = null, iterations } = effect?.getComputedTiming() ?? {}
      return progress !== null && iterations !== Infinity
    })
    if (passing.length === 0) continue
    await Promise.allSettled(passing.map(({ finished }) => finished))
    quietFrames = -1
  }
}
