/*
 * Lists the person's secrets for a model by name and description, and words the answer for names
 * that are not known.
 */
import type { UserSecretMeta } from '#contract/secrets/secret.ts'

const MAX_DESCRIPTION = 300

/** What a model learns about the person's secrets: never a value. */
export const secrets = {
  // Whitespace is collapsed before the cut at 300 characters, so each description stays on one
  // line and a long one can't crowd out the rest.
  available: (own: readonly Pick<UserSecretMeta, 'name' | 'description'>[]): string => [
    'The person keeps these secrets for you. You never see a value: name those that a command needs in its secrets argument, and it finds each as an environment variable of that name. The person may be asked first. Wherever a value would appear, you read its name instead.',
    ...own.map(({ name, description }) => `- ${name}${description ? `: ${description.replaceAll(/\s+/g, ' ').slice(0, MAX_DESCRIPTION)}` : ''}`),
  ].join('\n'),
  unknown: (names: readonly string[]): string => `There is no secret named ${names.join(', ')} for you, so nothing ran. The person can add one in the settings, under Permissions.`,
}
