/** How the model learns which tools it can load, and what came of it. */
export const discovery = {
  description: (groups: ReadonlyMap<string, readonly string[]>): string => [
    'Load tools that are not in your list yet, by their groups. They can be called from your next step on and stay for this task.',
    ...[...groups].map(([group, tools]) => `- ${group}: ${tools.join(', ')}`),
  ].join('\n'),
  loaded: (tools: readonly string[]): string => `You can now call ${tools.join(', ')}.`,
}
