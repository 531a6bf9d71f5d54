import axe from 'axe-core'

/** What keeps somebody from using the page as it stands, once it has come to rest. */
export async function faults(): Promise<string[]> {
  const passing = document.getAnimations().filter(({ effect }) => {
    const { progress = null, iterations } = effect?.getComputedTiming() ?? {}
    return progress !== null && iterations !== Infinity
  })
  await Promise.allSettled(passing.map(({ finished }) => finished))
  const { violations } = await axe.run(document.body, { resultTypes: ['violations'], rules: { region: { enabled: false } } })
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target.join(' ')}`))
}
