import { delimiter } from 'node:path'

import { knownProviders } from '#platform/models/providers.ts'

/**
 * The variables that may hold credentials or steer where model requests go. The owner keeps their values and gives them out
 * one by one, so that no command that the brain runs inherits them.
 */
export const BRAIN_AUTH_ENV_NAMES: readonly string[] = Object.freeze([
  ...new Set([
    ...knownProviders.flatMap((provider) => provider.keyNames),
    'HTTP_PROXY', 'HTTPS_PROXY', 'ALL_PROXY', 'NO_PROXY', 'NODE_USE_ENV_PROXY',
    'ANTHROPIC_AUTH_TOKEN', 'ANTHROPIC_API_KEY', 'ANTHROPIC_OAUTH_TOKEN', 'ANTHROPIC_FEDERATION_RULE_ID', 'ANTHROPIC_ORGANIZATION_ID',
    'ANTHROPIC_SERVICE_ACCOUNT_ID', 'ANTHROPIC_IDENTITY_TOKEN_FILE', 'ANTHROPIC_WORKSPACE_ID',
    'AWS_REGION', 'AWS_DEFAULT_REGION', 'AWS_BEDROCK_SKIP_AUTH', 'AWS_ENDPOINT_URL', 'AWS_ENDPOINT_URL_BEDROCK',
    'AWS_ENDPOINT_URL_BEDROCK_RUNTIME', 'AWS_ACCESS_KEY_ID', 'AWS_SECRET_ACCESS_KEY', 'AWS_SESSION_TOKEN', 'AWS_BEARER_TOKEN_BEDROCK',
    'AWS_PROFILE', 'AWS_DEFAULT_PROFILE', 'AWS_SHARED_CREDENTIALS_FILE', 'AWS_CONFIG_FILE', 'AWS_WEB_IDENTITY_TOKEN_FILE',
    'AWS_ROLE_ARN', 'AWS_ROLE_SESSION_NAME', 'AWS_CONTAINER_CREDENTIALS_RELATIVE_URI', 'AWS_CONTAINER_CREDENTIALS_FULL_URI',
    'AWS_CONTAINER_AUTHORIZATION_TOKEN', 'AWS_CONTAINER_AUTHORIZATION_TOKEN_FILE',
    'GOOGLE_APPLICATION_CREDENTIALS', 'GOOGLE_VERTEX_BASE_URL', 'GOOGLE_GEMINI_BASE_URL', 'GOOGLE_CLOUD_API_KEY',
    'GOOGLE_CLOUD_PROJECT', 'GCLOUD_PROJECT', 'GOOGLE_CLOUD_LOCATION',
    'CLOUDFLARE_ACCOUNT_ID', 'CLOUDFLARE_GATEWAY_ID',
    'AZURE_OPENAI_BASE_URL', 'AZURE_OPENAI_RESOURCE_NAME', 'AZURE_OPENAI_API_VERSION', 'AZURE_OPENAI_DEPLOYMENT_NAME_MAP',
    'GH_TOKEN', 'GITHUB_TOKEN',
  ]),
].sort())

/** Takes these variables, in whatever capitals, out of an environment. */
export function sanitizeBrainEnv(env: NodeJS.ProcessEnv): void {
  deleteVariables(env, BRAIN_AUTH_ENV_NAMES)
}

/** Programs are found where the person's terminal finds them, and not where whatever started the application did. */
export function followTerminal(env: NodeJS.ProcessEnv, folders: readonly string[] = []): void {
  if (folders.length > 0) env['PATH'] = folders.join(delimiter)
}

export function deleteVariables(env: NodeJS.ProcessEnv, names: readonly string[]): void {
  const unwanted = new Set(names)
  for (const name of Object.keys(env)) if (unwanted.has(name.toUpperCase())) delete env[name]
}
