/*
 * Turns a run's receipt into the sections and rows that a reader sees. `receiptSections` goes
 * through `sectionIds` in order, asks the matching function in `rowsOf` for its rows, and drops
 * the gaps that unmet conditions leave behind. Helpers such as `counted`, `more` and `bucketRow`
 * return such a gap when they have nothing to tell, so a section can simply list its rows. Nothing
 * is stored between calls, and texts come from the translator that is handed in.
 */
import type { DeliveryItem } from '#contract/receipts/delivery.ts'
import type { ReceiptBuckets, RunReceipt } from '#contract/receipts/receipt.ts'
import type { Translator } from '#contract/text/translator.ts'
import { toolDisplayName } from '#contract/tools/names.ts'

import { failureReasonKey } from '../../common/failureText.ts'
import { formatDuration, formatUsd, grouped } from '../../wording/amounts.ts'
import { type ReceiptTone, receiptDuration } from './chips.ts'

export interface ReceiptRow {
  /**
   * Left out where the value is a whole statement by itself, as with the note about changed
   * project notes.
   */
  label?: string
  value: string
  /**
   * `undefined` is spelled out so that `counted` can pass on a tone it wasn't given.
   */
  tone?: ReceiptTone | undefined
  /** A path or another name that a program gave. */
  code?: boolean
}

/**
 * The order here is the order on screen, and the ids also form the type that `rowsOf` must cover.
 * 'outcome' has to stay first, because `receiptSections` adds its quiet note to the first section.
 */
export const sectionIds = ['outcome', 'delivery', 'uncertain', 'unverified', 'inputs', 'outputs', 'approvals', 'actions', 'cost'] as const

export interface ReceiptSection {
  id: (typeof sectionIds)[number]
  rows: ReceiptRow[]
}

/**
 * Conditions may leave `false` or `undefined` in the list, and one level of nested lists is
 * allowed, since `receiptSections` flattens just once before it filters.
 */
type Rows = (false | undefined | ReceiptRow | ReceiptRow[])[]

/** Everything that a receipt tells, leaving out what did not happen. */
export function receiptSections(receipt: RunReceipt, t: Translator): ReceiptSection[] {
  // A section without rows vanishes, except 'cost', which stays even when it is empty.
  const sections = sectionIds
    .map((id) => ({ id, rows: rowsOf[id](receipt, t).flat().filter((row) => row !== false && row !== undefined) }))
    .filter(({ id, rows }) => id === 'cost' || rows.length > 0)
  // The outcome has at least one row and the cost is kept regardless, so a length of two means
  // that exactly these are left and nothing else happened. The note then goes below the outcome.
  if (sections.length === 2) sections[0]?.rows.push({ value: t('receipt.quiet') })
  return sections
}

/**
 * A count of zero gives `false` and so no row.
 */
const counted = (count: number, label: string, tone?: ReceiptTone): ReceiptRow | false => count > 0 && { label, value: grouped(count), tone }

/**
 * Tells how many entries the receipt counts but doesn't list: a total of 12 with 5 listed gives a
 * count of 7. When all are listed there is no row.
 */
const more = (total: number, listed: readonly unknown[], key: 'receipt.outputs.more' | 'receipt.uncertain.more' | 'receipt.unverified.more', t: Translator): ReceiptRow | false =>
  total > listed.length && { value: t(key, { count: total - listed.length }) }

/**
 * Being a `Record` over the section ids, this fails to type-check when an id is added to
 * `sectionIds` without a function here.
 */
const rowsOf: Record<ReceiptSection['id'], (receipt: RunReceipt, t: Translator) => Rows> = {
  // The first row is unconditional, which `receiptSections` relies on. Outcomes other than 'done'
  // and 'failed' get the warning tone.
  outcome(receipt, t) {
    const { outcome, reasonCode, trigger } = receipt
    const duration = receiptDuration(receipt)
    // 'permission_denied' isn't looked up, so its row falls back to the text for an unknown
    // failure. The same happens to a failed run without a code, while a run with neither a code
    // nor a failure gets no such row.
    const reason = reasonCode && reasonCode !== 'permission_denied' ? failureReasonKey(reasonCode) : undefined
    return [
      {
        label: t(`receipt.outcome.${outcome}`),
        value: duration === undefined ? '' : t('receipt.outcome.duration', { duration: formatDuration(duration, t) }),
        tone: outcome === 'done' ? 'ok' : outcome === 'failed' ? 'danger' : 'warn',
      },
      trigger && { value: t('audit.run.resumedBackground') },
      (reasonCode !== null || outcome === 'failed') && { label: t('receipt.outcome.reason'), value: t(reason ?? 'receipt.failureUnknown') },
    ]
  },

  // The workflow's own row comes first, then the facts about it, then one row for each item
  // through `deliveryItemRow`. Without a version the bare name is the label.
  delivery({ delivery }, t) {
    if (!delivery) return []
    const { workflow: name, version, status, fixRounds, maxFixRounds, folder, items } = delivery
    return [
      {
        label: version === null ? name : t('receipt.delivery.workflowVersion', { name, version }),
        value: t(`receipt.delivery.status.${status}`),
        tone: status === 'passed' ? 'ok' : status === 'failed' ? 'danger' : 'warn',
      },
      fixRounds > 0 && { label: t('receipt.delivery.fixRounds'), value: `${fixRounds} / ${maxFixRounds}` },
      folder !== null && { label: t('receipt.delivery.folder'), value: folder, code: true },
      items.map((item) => deliveryItemRow(item, t)),
    ]
  },

  // The time is written in the reader's locale and time zone, without the date.
  uncertain({ uncertain }, t) {
    if (!uncertain) return []
    return [
      uncertain.items.map(({ tool, effectClass, createdAt }) => ({
        label: toolDisplayName(tool, t),
        value: t('receipt.uncertain.item', { effect: t(`receipt.uncertain.effect.${effectClass}`), time: new Date(createdAt).toLocaleTimeString() }),
        tone: 'warn' as const,
      })),
      more(uncertain.total, uncertain.items, 'receipt.uncertain.more', t),
    ]
  },

  // Each part can keep the section alive by itself, so evidence alone, such as one screenshot, is
  // enough to show it even when no item is left unverified.
  unverified({ unverified, evidence }, t) {
    const { items, total, failedCheck, openTodos: open, todoTotal } = unverified
    return [
      items.map(({ label, source }) => ({ label: t(`receipt.unverified.${source}`), value: label, tone: 'warn' as const })),
      more(total, items, 'receipt.unverified.more', t),
      failedCheck !== null && { value: t(`receipt.unverified.${failedCheck}`), tone: 'danger' },
      open > 0 && { label: t('receipt.unverified.todos'), value: t('receipt.unverified.todoCounts', { open, total: todoTotal }), tone: 'warn' },
      evidence.commands + evidence.screenshots + evidence.reviews > 0 && {
        label: t('receipt.unverified.evidence'),
        value: t('receipt.unverified.evidenceCounts', evidence),
      },
    ]
  },

  // `bucketRow` gives `undefined` for an empty kind. These are filtered right here because the
  // nested lists of `Rows` may hold nothing but rows. A memory whose text is null still gets a
  // row, saying that it was deleted.
  inputs({ inputs, codeAnalysis, projectNotesChanged, memories }, t) {
    return [
      codeAnalysis && { label: t('tool.syntaxApproximate'), value: t('tool.syntaxApproximateNote') },
      projectNotesChanged && { value: t('receipt.projectNotesChanged') },
      (['files', 'web', 'searches', 'connectors', 'phone'] as const).map((kind) => bucketRow(t(`receipt.inputs.${kind}`), inputs[kind], t)).filter((row) => row !== undefined),
      counted(inputs.messages, t('receipt.inputs.messages')),
      counted(inputs.browser, t('receipt.inputs.browser')),
      memories && { label: t('receipt.memories.title'), value: grouped(memories.total) },
      memories?.items.map(({ text }) => ({ value: text ?? t('receipt.memories.deleted') })),
      memories && more(memories.total, memories.items, 'receipt.outputs.more', t),
    ]
  },

  // `filesTotal` may exceed the listed files: the heading counts all of them, and `more` accounts
  // for the rest.
  outputs({ outputs: { files, filesTotal, added, removed, attachments, images } }, t) {
    return [
      filesTotal > 0 && {
        label: `${t('receipt.outputs.files')} · ${grouped(filesTotal)}`,
        value: t('receipt.outputs.lines', { added: grouped(added), removed: grouped(removed) }),
      },
      files.map((file) => ({ label: t(`receipt.kind.${file.kind}`), value: `${file.path}${lineCounts(file)}`, code: true })),
      more(filesTotal, files, 'receipt.outputs.more', t),
      counted(attachments, t('receipt.outputs.attachments')),
      counted(images, t('receipt.outputs.images')),
    ]
  },

  approvals({ approvals }, t) {
    return [
      counted(approvals.allowed, t('receipt.approvals.allowed'), 'ok'),
      counted(approvals.denied, t('receipt.approvals.denied'), 'danger'),
      counted(approvals.unanswered, t('receipt.approvals.unanswered'), 'warn'),
      counted(approvals.automatic, t('receipt.approvals.automatic')),
    ]
  },

  // Failed commands change the row rather than adding one: 5 commands with 2 failed give a single
  // warning row with both numbers, and without failures just the count. Attachments are counted
  // here as well as under the outputs.
  actions({ actions, outputs, childTasks }, t) {
    const { commands, failedCommands: failed } = actions
    return [
      failed > 0
        ? { label: t('receipt.actions.commands'), value: t('receipt.actions.failed', { count: grouped(commands), failed: grouped(failed) }), tone: 'warn' }
        : counted(commands, t('receipt.actions.commands')),
      counted(actions.sentDrafts, t('receipt.actions.drafts')),
      counted(outputs.attachments, t('receipt.outputs.attachments')),
      counted(actions.delegated, t('receipt.actions.delegated')),
      counted(actions.blocked, t('receipt.actions.blocked'), 'warn'),
      childTasks.total > 0 && {
        label: t('receipt.actions.children'),
        value: t('receipt.actions.childCounts', childTasks),
        tone: childTasks.failed > 0 ? 'warn' : undefined,
      },
    ]
  },

  // Without cost data only the model rows can remain. The amount needs at least one request, so a
  // run that made none shows no price.
  cost({ cost, model, childModels, outputContinuations = 0, outcome }, t) {
    return [
      model !== null && { label: t('receipt.cost.model'), value: model.id, code: true },
      childModels && childModels.length > 0 && { label: t('receipt.cost.childModels'), value: childModels.map(({ id }) => id).join(' · '), code: true },
      ...(cost
        ? [
            counted(cost.requests, t('receipt.cost.requests')),
            counted(cost.tokens, t('receipt.cost.tokens')),
            counted(outputContinuations, t('receipt.cost.continuations')),
            cost.requests > 0 && { label: t('receipt.cost.cost'), value: costValue(cost, outcome === 'stopped', t) },
            cost.activeMs > 0 && { label: t('receipt.cost.active'), value: formatDuration(cost.activeMs, t) },
            cost.exhaustedReason !== null && { label: t('receipt.cost.exhausted'), value: cost.exhaustedReason, tone: 'warn' as const },
            cost.shared && { value: t('receipt.cost.shared') },
          ]
        : []),
    ]
  },
}

/**
 * A null amount means that no sum can be given, and the text then depends on whether the run was
 * stopped. An amount of 0 is a known one. With 0.12 and 2 requests of unknown cost, the partial
 * text names both.
 */
function costValue({ costUsd, unknownCostRequests: count }: NonNullable<RunReceipt['cost']>, isStopped: boolean, t: Translator): string {
  if (costUsd === null) return t(isStopped ? 'receipt.cost.partialUnknown' : 'receipt.cost.unknown', { count })
  return count > 0 ? t('receipt.cost.partial', { cost: formatUsd(costUsd), count }) : formatUsd(costUsd)
}

/**
 * Nothing is added when neither number is known. If just one is, the other counts as 0: 3 added
 * and null removed give "+3 −0".
 */
const lineCounts = ({ added, removed }: RunReceipt['outputs']['files'][number]): string =>
  added === null && removed === null ? '' : `  +${added ?? 0} −${removed ?? 0}`

/** What was read of one kind, by place. */
export function bucketRow(label: string, { total, items, others }: ReceiptBuckets, t: Translator): ReceiptRow | undefined {
  // Callers must expect `undefined` here, unlike the `false` of `counted`.
  if (total === 0) return undefined
  // Items a with 4 and b with 2, plus 1 other, give "a 4 · b 2 · " followed by the text for one
  // other. The label carries the total.
  const parts = items.map(({ key, count }) => `${key} ${grouped(count)}`)
  if (others > 0) parts.push(t('receipt.others', { count: others }))
  return { label: `${label} · ${grouped(total)}`, value: parts.join(' · '), code: true }
}

/**
 * The label is the first of text, deliverable and id that isn't null or undefined.
 */
export const deliveryItemRow = (item: DeliveryItem, t: Translator): ReceiptRow => ({
  label: item.text ?? item.deliverable ?? item.id,
  value: deliveryValue(item, t),
  tone: item.status === 'pass' ? 'ok' : item.status === 'fail' ? 'danger' : 'warn',
})

/**
 * The order matters: a passed item ignores any reason, and an item without a reason is described
 * as manual. All facts are handed to whichever reason text is chosen, with blanks where there is
 * no location.
 */
export function deliveryValue({ status, reason, missing, location }: DeliveryItem, t: Translator): string {
  if (status === 'pass') return t('receipt.delivery.pass')
  if (reason === null) return t('receipt.delivery.manual')
  const facts = { missing: missing.join(t('receipt.delivery.separator')), expected: location?.expected ?? '', actual: location?.actual ?? '' }
  return t(`receipt.delivery.reason.${reason}`, facts)
}
