import { providerFamily } from '#contract/providers/families.ts'
import type { Provider } from '#contract/providers/provider.ts'
import type { Translator } from '#contract/text/translator.ts'

/** A service asks for other keys in other regions, and has the same name there. */
export function regionalName({ id, name }: Provider, t: Translator): string {
  const region = providerFamily(id)?.variants.find((variant) => variant.id === id)?.region
  return region && region !== 'global' ? `${name} · ${t(`models.region.${region}`)}` : name
}
