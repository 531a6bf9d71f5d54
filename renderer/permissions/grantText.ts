/*
 * Turns a grant into a title and, for some kinds, a place, with one case for each kind of scope.
 */
import type { GrantListItem } from '#contract/approvals/methods.ts'
import type { Translator } from '#contract/text/translator.ts'

/** What a lasting permission is about, and where it holds. */
export function grantText({ scope, topicWorkplace, providerName }: GrantListItem, t: Translator): { title: string; place?: string } {
  // Undefined without a topic workplace; programs then show their root folder instead.
  const topic = topicWorkplace && t('permissions.inTopic', { title: topicWorkplace.title })
  switch (scope.kind) {
    case 'programs': return { title: scope.programs.join(', '), place: topic ?? scope.root }
    // The root is already the title, so without a topic the place is left out and not repeated.
    case 'workplace': return { title: scope.root, ...(topic && { place: topic }) }
    case 'folder': return { title: scope.path }
    case 'domain':
    case 'submit': return { title: scope.domain }
    case 'login': return { title: URL.parse(scope.site)?.host ?? scope.site }
    case 'web_read': return { title: t('permissions.publicPages') }
    case 'paid_image': return { title: scope.model, place: providerName ?? scope.provider }
    case 'secret': return { title: scope.name }
    case 'connector': return { title: scope.connectorId }
    case 'connector_tool': return { title: scope.tool }
    case 'send_target': return { title: scope.target, place: scope.tool }
    case 'apps': return { title: scope.apps.join(', ') }
  }
}
