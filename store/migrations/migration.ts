/**
 * One step of the schema. Steps run in the order of their numbers, each in a transaction of its own and with foreign keys
 * off. A step that has landed is never changed, since people may have run it: what it lacks, a later one adds. A step may
 * rely on the steps below 1000 and on those of its own range.
 *
 *     1 to 999       the first schema, and what every area stands on
 *     1000 to 1099   approvals, grants, audit log, budgets, personal todos
 *     1100 to 1199   memories
 *     1200 to 1299   connectors, plugins, skills, knowledge, model providers, secrets
 *     1300 to 1399   routines, workflows, child tasks
 *     1400 to 1499   browser and computer use
 *     1500 to 1599   remote devices and runners
 *     1600 to 1699   conversation imports
 *     1700 to 1799   change review and git
 */
export interface Migration extends SchemaStep {
  /** The beginning of the SHA-256 of `sql`, which a test compares: no step is changed by accident. */
  digest: string
}

export interface SchemaStep {
  number: number
  name: string
  sql: string
}
