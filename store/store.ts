/*
 * Opens a data folder's database and offers everything stored in it through one Store object.
 * openStore deals with a requested replacement first; then open refuses a newer database, creates
 * the file with narrow permissions, sets up the connection, migrates, and only then builds the
 * Store. Each repository is handed the store itself, so all of them share one connection and can
 * call each other. Recovery isn't part of opening: the caller runs it as a separate step before
 * other writes.
 */
import { closeSync, openSync } from 'node:fs'

import { ApprovalsRepo } from './approvals/approvalsRepo.ts'
import { GrantsRepo } from './approvals/grantsRepo.ts'
import { PermissionsRepo } from './approvals/permissionsRepo.ts'
import { TopicPermissionsRepo } from './approvals/topicPermissionsRepo.ts'
import { AuditRepo } from './audit/auditRepo.ts'
import { Database, isDamage } from './base/database.ts'
import { databaseFile } from './base/databaseFile.ts'
import { BotCleanupRepo } from './bots/botCleanupRepo.ts'
import { BotHooksRepo } from './bots/botHooksRepo.ts'
import { BotRolesRepo } from './bots/botRolesRepo.ts'
import { BotSessionsRepo } from './bots/botSessionsRepo.ts'
import { BotsRepo } from './bots/botsRepo.ts'
import { ConnectionUsesRepo } from './connectors/connectionUsesRepo.ts'
import { ConnectorsRepo } from './connectors/connectorsRepo.ts'
import { ConnectorToolsRepo } from './connectors/connectorToolsRepo.ts'
import { InstallationsRepo } from './connectors/installationsRepo.ts'
import { DraftsRepo } from './drafts/draftsRepo.ts'
import { BudgetsRepo } from './execution/budgetsRepo.ts'
import { ChildTasksRepo } from './execution/childTasksRepo.ts'
import { ExecutionSettingsRepo } from './execution/executionSettingsRepo.ts'
import { GroupExecutionRepo } from './execution/groupExecutionRepo.ts'
import { TodosRepo } from './execution/todosRepo.ts'
import { BackgroundFailuresRepo } from './failures/backgroundFailuresRepo.ts'
import { FileCheckpointsRepo } from './files/fileCheckpointsRepo.ts'
import { ProjectNotesRepo } from './files/projectNotesRepo.ts'
import { RemovedFilesRepo } from './files/removedFilesRepo.ts'
import { RunFileChangesRepo } from './files/runFileChangesRepo.ts'
import { GroupAcpRepo } from './groups/groupAcpRepo.ts'
import { GroupAssignmentsRepo } from './groups/groupAssignmentsRepo.ts'
import { GroupCyclesRepo } from './groups/groupCyclesRepo.ts'
import { GroupFoldersRepo } from './groups/groupFoldersRepo.ts'
import { GroupHandoffsRepo } from './groups/groupHandoffsRepo.ts'
import { GroupMemberWorkspacesRepo } from './groups/groupMemberWorkspacesRepo.ts'
import { GroupsRepo } from './groups/groupsRepo.ts'
import { GroupTopicsRepo } from './groups/groupTopicsRepo.ts'
import { GroupTasksRepo } from './groups/groupTasksRepo.ts'
import { ImageArtifactsRepo } from './images/imageArtifactsRepo.ts'
import { InboxRepo } from './inbox/inboxRepo.ts'
import { MemoriesRepo } from './memory/memoriesRepo.ts'
import { MemoryDreamRepo } from './memory/memoryDreamRepo.ts'
import { MemoryExtractionsRepo } from './memory/memoryExtractionsRepo.ts'
import { MemoryOrganizationsRepo } from './memory/memoryOrganizationsRepo.ts'
import { MemoryProposalsRepo } from './memory/memoryProposalsRepo.ts'
import { MemoryUndoRepo } from './memory/memoryUndoRepo.ts'
import { AttachmentsRepo } from './messages/attachmentsRepo.ts'
import { ConversationRetriesRepo } from './messages/conversationRetriesRepo.ts'
import { ConversationToolGroupsRepo } from './messages/conversationToolGroupsRepo.ts'
import { MessagesRepo } from './messages/messagesRepo.ts'
import { TaskResultsRepo } from './messages/taskResultsRepo.ts'
import { ToolCallsRepo } from './messages/toolCallsRepo.ts'
import { migrations } from './migrations/index.ts'
import { migrate, refuseNewer } from './migrations/migrate.ts'
import { NoticesRepo } from './notices/noticesRepo.ts'
import { GroupPlansRepo } from './plans/groupPlansRepo.ts'
import { GroupWorkflowsRepo } from './plans/groupWorkflowsRepo.ts'
import { ModelProvidersRepo } from './providers/modelProvidersRepo.ts'
import { recover } from './recover.ts'
import { replaceDatabaseAsAsked } from './replaceDatabase.ts'
import { BackgroundCommandsRepo } from './runs/backgroundCommandsRepo.ts'
import { BotAutoCheckRepo } from './runs/botAutoCheckRepo.ts'
import { ContinuationIntentsRepo } from './runs/continuationIntentsRepo.ts'
import { ContinuationLedgersRepo } from './runs/continuationLedgersRepo.ts'
import { DeliveryEvidenceRepo } from './runs/deliveryEvidenceRepo.ts'
import { FolderChecksRepo } from './runs/folderChecksRepo.ts'
import { ReviewExecutionsRepo } from './runs/reviewExecutionsRepo.ts'
import { RunEventsRepo } from './runs/runEventsRepo.ts'
import { RunReceiptRepo } from './runs/runReceiptRepo.ts'
import { RunRecoveryRepo } from './runs/runRecoveryRepo.ts'
import { RunsRepo } from './runs/runsRepo.ts'
import { ToolJournalRepo } from './runs/toolJournalRepo.ts'
import { configureChatSearchRedactor } from './search/redactor.ts'
import { SavedAccountsRepo } from './secrets/savedAccountsRepo.ts'
import { UserSecretsRepo } from './secrets/userSecretsRepo.ts'
import { SettingsRepo } from './settings/settingsRepo.ts'
import { SidebarRepo } from './sidebar/sidebarRepo.ts'
import { SkillsRepo } from './skills/skillsRepo.ts'
import { PersonalTodosRepo } from './todos/personalTodosRepo.ts'
import { ConversationsRepo } from './topics/conversationsRepo.ts'
import { TopicFoldersRepo } from './topics/topicFoldersRepo.ts'
import { WorkingFoldersRepo } from './topics/workingFoldersRepo.ts'
import { ManagedWorktreesRepo } from './worktrees/managedWorktreesRepo.ts'

/** Takes an entry for the log: ids and reason codes, never what was stored. */
export type Warn = (entry: Readonly<Record<string, string>>) => void

/**
 * Everything that is stored, one repository for each family of tables. Repositories keep nothing but this store, and
 * reach each other through it.
 */
export class Store {
  /**
   * The single connection behind the repositories. Because they share it, a transaction that one
   * repository begins also covers what it has another one write.
   */
  readonly database: Database
  /** The folder that stored file paths are relative to. */
  readonly dataFolder: string
  /** Takes secrets out of what Bots wrote, for the texts that are kept without them. */
  readonly redact: (text: string) => string
  /**
   * Reached through passedOver, so that repositories can't log past its check for repeats.
   */
  readonly #warn: Warn
  /**
   * The places already logged, kept in memory only: a new Store logs each of them once more.
   */
  readonly #unreadable = new Set<string>()

  /**
   * Field initializers run before the body of the constructor, so database, dataFolder, redact and
   * the warn function are still undefined while these repositories are made. A repository's
   * constructor may keep the store but must not use it yet. The settings repository shows the
   * pattern: it fetches the database through a getter at each use. As long as this holds, the
   * order of these fields makes no difference.
   */
  readonly settings = new SettingsRepo(this)
  readonly modelProviders = new ModelProvidersRepo(this)
  readonly userSecrets = new UserSecretsRepo(this)
  readonly savedAccounts = new SavedAccountsRepo(this)
  readonly installations = new InstallationsRepo(this)
  readonly connectors = new ConnectorsRepo(this)
  readonly connectorTools = new ConnectorToolsRepo(this)
  readonly connectionUses = new ConnectionUsesRepo(this)
  /**
   * Reports each row it can't read under the one place "skills", so the log gets a single entry
   * however many rows are affected.
   */
  readonly skills = new SkillsRepo(this)
  /**
   * The settings ask this repository for the main Bot when no default model is stored, and take
   * over its provider, model and thinking options.
   */
  readonly bots = new BotsRepo(this)
  readonly botSessions = new BotSessionsRepo(this)
  readonly botHooks = new BotHooksRepo(this)
  readonly botRoles = new BotRolesRepo(this)
  readonly botCleanup = new BotCleanupRepo(this)
  readonly topics = new ConversationsRepo(this)
  readonly topicFolders = new TopicFoldersRepo(this)
  readonly workingFolders = new WorkingFoldersRepo(this)
  /**
   * Its ranking reads the tables of Bots, groups and conversations with its own SQL, so a renamed
   * column there has to be followed in the sidebar too.
   */
  readonly sidebar = new SidebarRepo(this)
  readonly messages = new MessagesRepo(this)
  readonly attachments = new AttachmentsRepo(this)
  readonly retries = new ConversationRetriesRepo(this)
  readonly taskResults = new TaskResultsRepo(this)
  readonly toolCalls = new ToolCallsRepo(this)
  readonly toolGroups = new ConversationToolGroupsRepo(this)
  readonly permissions = new PermissionsRepo(this)
  readonly topicPermissions = new TopicPermissionsRepo(this)
  readonly notices = new NoticesRepo(this)
  readonly grants = new GrantsRepo(this)
  readonly approvals = new ApprovalsRepo(this)
  readonly drafts = new DraftsRepo(this)
  readonly personalTodos = new PersonalTodosRepo(this)
  readonly backgroundFailures = new BackgroundFailuresRepo(this)
  readonly inbox = new InboxRepo(this)
  readonly audit = new AuditRepo(this)
  readonly memories = new MemoriesRepo(this)
  readonly memoryProposals = new MemoryProposalsRepo(this)
  readonly memoryExtractions = new MemoryExtractionsRepo(this)
  readonly memoryOrganizations = new MemoryOrganizationsRepo(this)
  /**
   * The settings repository reports saved budgets here from within the transaction that stores
   * them, so the new budget and its effect on stopped runs are kept together or not at all.
   */
  readonly memoryDreams = new MemoryDreamRepo(this)
  readonly memoryUndos = new MemoryUndoRepo(this)
  readonly groups = new GroupsRepo(this)
  readonly groupFolders = new GroupFoldersRepo(this)
  readonly groupMemberWorkspaces = new GroupMemberWorkspacesRepo(this)
  readonly groupTopics = new GroupTopicsRepo(this)
  readonly groupTasks = new GroupTasksRepo(this)
  readonly groupHandoffs = new GroupHandoffsRepo(this)
  readonly groupCycles = new GroupCyclesRepo(this)
  readonly groupAssignments = new GroupAssignmentsRepo(this)
  readonly groupPlans = new GroupPlansRepo(this)
  readonly groupWorkflows = new GroupWorkflowsRepo(this)
  readonly groupAcp = new GroupAcpRepo(this)
  readonly fileCheckpoints = new FileCheckpointsRepo(this)
  readonly runFileChanges = new RunFileChangesRepo(this)
  readonly projectNotes = new ProjectNotesRepo(this)
  readonly removedFiles = new RemovedFilesRepo(this)
  readonly imageArtifacts = new ImageArtifactsRepo(this)
  readonly managedWorktrees = new ManagedWorktreesRepo(this)
  readonly executionSettings = new ExecutionSettingsRepo(this)
  readonly groupExecution = new GroupExecutionRepo(this)
  readonly todos = new TodosRepo(this)
  readonly budgets = new BudgetsRepo(this)
  readonly childTasks = new ChildTasksRepo(this)
  readonly runs = new RunsRepo(this)
  readonly runEvents = new RunEventsRepo(this)
  readonly runRecovery = new RunRecoveryRepo(this)
  readonly runReceipts = new RunReceiptRepo(this)
  readonly continuationLedgers = new ContinuationLedgersRepo(this)
  readonly continuationIntents = new ContinuationIntentsRepo(this)
  readonly toolJournal = new ToolJournalRepo(this)
  readonly backgroundCommands = new BackgroundCommandsRepo(this)
  readonly reviews = new ReviewExecutionsRepo(this)
  readonly deliveryEvidence = new DeliveryEvidenceRepo(this)
  readonly botAutoCheck = new BotAutoCheckRepo(this)
  readonly folderChecks = new FolderChecksRepo(this)

  /**
   * Expects a database that is already open and migrated, as open below prepares it; nothing is
   * checked or created here. These assignments complete the store, and only after them can the
   * repositories do any work.
   */
  constructor(database: Database, dataFolder: string, redact: (text: string) => string, warn: Warn) {
    this.database = database
    this.dataFolder = dataFolder
    this.redact = redact
    this.#warn = warn
  }

  /** Logs, once for each place, that a stored value was passed over: one that a newer version wrote, or a damaged one. */
  passedOver(place: string): void {
    if (this.#unreadable.has(place)) return
    // Noted before the call, so a place counts as logged even if warn throws.
    this.#unreadable.add(place)
    // Only the place goes out, such as "settings.theme". The value itself stays out of the log, as
    // Warn demands.
    this.#warn({ module: 'store', event: 'value_unreadable', place })
  }

  /** At start-up, before anything else writes. */
  recover(): void {
    // Inside the method the bare name means the imported function, so this doesn't call itself.
    recover(this)
  }

  /**
   * Ends the work of all repositories at once, since they have no connection of their own.
   */
  close(): void {
    this.database.close()
  }
}

/**
 * Opens the data folder's database, creating or updating it. Fails with "database_newer_than_app" for a newer one, and with
 * "database_unreadable" for a damaged one, which is left as it is.
 */
export function openStore(dataFolder: string, redact: (text: string) => string, warn: Warn = () => {}): Store {
  // Done while this function has no connection to the file yet. It stands outside the try, so its
  // errors reach the caller unchanged.
  replaceDatabaseAsAsked(dataFolder)
  try {
    return open(dataFolder, redact, warn)
  } catch (error) {
    // Only damage is turned into the fixed text, with the first error kept as its cause. Other
    // errors, such as the refusal of a newer database, pass through as they are.
    throw isDamage(error) ? new Error('database_unreadable', { cause: error }) : error
  }
}

/**
 * The order of the steps matters: each relies on what the one before has checked or set up. From
 * the moment the connection exists, a failure closes it before the error goes on.
 */
function open(dataFolder: string, redact: (text: string) => string, warn: Warn): Store {
  const file = databaseFile(dataFolder)
  // Has to come before the connection is opened, so that a newer database is turned away before
  // the journal mode or the schema could be changed.
  refuseNewer(file, migrations)
  // Created here, since SQLite would let others read it.
  closeSync(openSync(file, 'a', 0o600))
  // By now the file exists. Opening it for appending left the content of an existing one alone,
  // and the mode 0600 applies only to a file that was just created.
  const database = new Database(file)
  try {
    // WAL lets others read while one connection writes. Together with it, NORMAL may lose the
    // latest commits in a power cut but keeps the database consistent. The limit is 16 MiB, 16 ×
    // 1024 × 1024 bytes, to which SQLite cuts back a journal that has grown larger. Journal mode
    // is remembered in the file, but the other two hold for this connection only and must be set
    // at each opening.
    database.execute('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA journal_size_limit = 16777216')
    // Set up ahead of migrate, so the migrations already run on a connection that has the
    // redactor.
    configureChatSearchRedactor(database, redact)
    migrate(database, file, migrations)
    // Built last, so no repository ever meets a schema that is out of date.
    return new Store(database, dataFolder, redact, warn)
  } catch (error) {
    // No Store exists yet that could close the connection later, so without this it would stay
    // open and keep the file in use. The error is passed on unchanged, for openStore to tell
    // damage from the rest.
    database.close()
    throw error
  }
}
