/*
 * Builds the full-text search over messages and keeps it current with triggers. A message first
 * becomes a row in chat_search_documents with its redacted text, and triggers on that table pass
 * the text on to the FTS index. Messages that already exist are left to a backfill, whose range is
 * stored here as a single row. A rebuild records its phase in a table that the index triggers
 * consult before they write.
 */
import type { Migration } from '../migration.ts'

/**
 * Spliced into the WHEN of the three triggers that write to the index. It holds when no rebuild is
 * recorded and also in the phase 'replaying', since the replay fills the index again.
 */
const indexIsWritable = "NOT EXISTS (SELECT 1 FROM chat_search_rebuild WHERE phase IN ('clearing', 'deleting'))"

/**
 * A document number holds the second above 21 bits of row number: second 1 and row 5 give 2097152
 * + 5 = 2097157. The largest is 2^53 - 1, which a JavaScript number still holds exactly. The
 * padding turns 'abc' into the trigrams 'abc', 'bc ' and 'c  '. The index keeps no text, so
 * contentless_delete is what allows deletion by rowid. A changed body is deleted before it is
 * inserted again, and IS NOT also notices a change from NULL. The redacting function must be
 * registered on a connection before it stores messages. HAVING leaves the backfill empty when
 * there are no messages.
 */
export const search: Migration = {
  number: 90,
  name: 'search',
  digest: '0163a04c481eb05d',
  sql: `
    -- A reply is indexed once, when it has ended, and not again with each piece that streams in. The number of a document
    -- is the second of its message and, within that, the end of the message's row number: so the index gives the newest
    -- matches first without reading the others, whenever they were stored.
    CREATE VIEW chat_search_source AS
      SELECT id, conversation_id AS scope, CASE status WHEN 'streaming' THEN '' ELSE content END AS content, created_at,
        (min(max(unixepoch(created_at), 0), 4294967295) << 21) + (rowid & 2097151) AS document_id
      FROM messages;
    -- Gives the messages themselves in the order of these numbers.
    CREATE INDEX messages_second ON messages (substr(created_at, 1, 19));

    CREATE TABLE chat_search_documents (
      id INTEGER PRIMARY KEY,
      message_id TEXT NOT NULL UNIQUE REFERENCES messages (id) ON DELETE CASCADE,
      scope TEXT NOT NULL,
      -- NULL until the text has been redacted.
      body TEXT,
      created_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX chat_search_documents_pending ON chat_search_documents (message_id) WHERE body IS NULL;

    -- Two blanks after each text let every character begin a trigram: queries of one or two characters are looked up as
    -- the beginning of trigrams.
    CREATE VIRTUAL TABLE chat_search_fts USING fts5
      (scope UNINDEXED, body, content = '', contentless_delete = 1, tokenize = 'trigram');
    CREATE VIRTUAL TABLE chat_search_trigrams USING fts5vocab (chat_search_fts, instance);
    -- What the index keeps of itself while it is empty, to put it back into that state at once.
    CREATE TABLE chat_search_fts_empty AS SELECT id, block FROM chat_search_fts_data;

    CREATE TABLE chat_search_backfill (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      after_id TEXT NOT NULL,
      through_id TEXT NOT NULL
    ) STRICT;
    CREATE TABLE chat_search_rebuild (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      phase TEXT NOT NULL CHECK (phase IN ('clearing', 'deleting', 'replaying')),
      after_id INTEGER,
      through_id INTEGER
    ) STRICT;
    CREATE TABLE chat_search_pruned_imports (import_id TEXT PRIMARY KEY) STRICT;
    -- Messages older than the index get their documents in the background.
    INSERT INTO chat_search_backfill SELECT 1, '', max(id) FROM messages HAVING max(id) IS NOT NULL;

    CREATE TRIGGER messages_search_added AFTER INSERT ON messages BEGIN
      -- Numbers could only meet between millions of messages; then the older one is found, and both are stored.
      INSERT OR IGNORE INTO chat_search_documents (id, message_id, scope, body, created_at)
      SELECT document_id, id, scope, veskbot_chat_search_redact(content), created_at FROM chat_search_source WHERE id = NEW.id;
    END;
    CREATE TRIGGER messages_search_changed AFTER UPDATE OF content, status ON messages
    WHEN NEW.status <> 'streaming' AND (OLD.status = 'streaming' OR NEW.content <> OLD.content) BEGIN
      UPDATE chat_search_documents SET body = veskbot_chat_search_redact(NEW.content) WHERE message_id = NEW.id;
    END;

    -- While a rebuild empties the index, a write to it would fail and take the message with it; the rebuild's replay
    -- indexes what was stored meanwhile.
    CREATE TRIGGER chat_search_documents_added AFTER INSERT ON chat_search_documents
    WHEN NEW.body <> '' AND ${indexIsWritable} BEGIN
      INSERT INTO chat_search_fts (rowid, scope, body) VALUES (NEW.id, NEW.scope, NEW.body || '  ');
    END;
    CREATE TRIGGER chat_search_documents_changed AFTER UPDATE OF body ON chat_search_documents
    WHEN NEW.body IS NOT OLD.body AND ${indexIsWritable} BEGIN
      DELETE FROM chat_search_fts WHERE rowid = OLD.id;
      INSERT INTO chat_search_fts (rowid, scope, body) SELECT NEW.id, NEW.scope, NEW.body || '  ' WHERE NEW.body <> '';
    END;
    CREATE TRIGGER chat_search_documents_removed AFTER DELETE ON chat_search_documents
    WHEN OLD.body <> '' AND ${indexIsWritable} BEGIN
      DELETE FROM chat_search_fts WHERE rowid = OLD.id;
    END;
  `,
}
