/*
 * Keeps two facts ready that would otherwise need a search through a topic's messages or a run's
 * file changes: which images belong to a topic, and when a run last changed a file. Triggers
 * maintain both from now on, and one statement for each fills in what was stored earlier. The
 * table of runs has to exist first, as it gains a column here.
 */
import type { Migration } from '../migration.ts'

/**
 * An image can reach a topic through its own message and through links, so the triggers ignore a
 * pair that is already there, and UNION drops duplicates that would break the primary key. The
 * two-argument max gives NULL if either side is NULL, hence the coalesce for a run's first change.
 * An older change that arrives late leaves the newer time in place. A removed change may have been
 * the latest, so that trigger looks at the remaining ones again; with none left the time becomes
 * NULL and the run leaves the three partial indexes. Times are compared as text and need one
 * common format.
 */
export const topicFacts: Migration = {
  number: 101,
  name: 'topic facts',
  digest: '52847bcb6641f055',
  sql: `
    -- The images that messages of a topic own or show. A row may stay when its message goes: whoever reads it looks again.
    CREATE TABLE topic_images (
      conversation_id TEXT NOT NULL REFERENCES conversations (id) ON DELETE CASCADE,
      attachment_id TEXT NOT NULL REFERENCES attachments (id) ON DELETE CASCADE,
      PRIMARY KEY (conversation_id, attachment_id)
    ) STRICT, WITHOUT ROWID;
    CREATE INDEX topic_images_attachment ON topic_images (attachment_id);
    CREATE TRIGGER attachments_image_added AFTER INSERT ON attachments WHEN NEW.kind = 'image' BEGIN
      INSERT OR IGNORE INTO topic_images SELECT conversation_id, NEW.id FROM messages WHERE id = NEW.message_id;
    END;
    CREATE TRIGGER attachments_image_linked AFTER INSERT ON message_attachment_links
    WHEN (SELECT kind FROM attachments WHERE id = NEW.attachment_id) = 'image' BEGIN
      INSERT OR IGNORE INTO topic_images SELECT conversation_id, NEW.attachment_id FROM messages WHERE id = NEW.message_id;
    END;
    INSERT INTO topic_images
      SELECT conversation_id, attachments.id FROM attachments JOIN messages ON messages.id = message_id WHERE kind = 'image'
      UNION SELECT conversation_id, attachments.id FROM attachments
        JOIN message_attachment_links AS link ON link.attachment_id = attachments.id
        JOIN messages ON messages.id = link.message_id WHERE kind = 'image';

    -- When the run last changed a file, so that the latest such run is found without reading the others.
    ALTER TABLE runs ADD COLUMN files_changed_at TEXT;
    CREATE INDEX runs_files_topic ON runs (conversation_id, files_changed_at) WHERE files_changed_at IS NOT NULL;
    CREATE INDEX runs_files_group ON runs (group_id, files_changed_at) WHERE files_changed_at IS NOT NULL;
    CREATE INDEX runs_files_bot ON runs (bot_id, files_changed_at) WHERE files_changed_at IS NOT NULL;
    CREATE TRIGGER run_file_changes_added AFTER INSERT ON run_file_changes BEGIN
      UPDATE runs SET files_changed_at = max(coalesce(files_changed_at, ''), NEW.created_at) WHERE id = NEW.run_id;
    END;
    CREATE TRIGGER run_file_changes_removed AFTER DELETE ON run_file_changes BEGIN
      UPDATE runs SET files_changed_at = (SELECT max(created_at) FROM run_file_changes WHERE run_id = OLD.run_id) WHERE id = OLD.run_id;
    END;
    UPDATE runs SET files_changed_at = (SELECT max(created_at) FROM run_file_changes WHERE run_id = runs.id)
    WHERE id IN (SELECT run_id FROM run_file_changes);
  `,
}
