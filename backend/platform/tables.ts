/*
 * Creates the tables for the platform's sessions, posts, reactions, notifications and push
 * subscriptions, which has to happen before the endpoints prepare their statements on them.
 */
import type { Records } from '../database.ts';

/** The sister platform knows nothing of drivers, so its records have tables of their own. */
export function createPlatformTables(records: Records): void {
  // Can run at every start, since tables that exist are left as they are. For the same reason, a
  // column added here doesn't reach a database that already has the table.
  records.exec(`
    CREATE TABLE IF NOT EXISTS platform_sessions (
      token_hash TEXT PRIMARY KEY,
      person TEXT NOT NULL
    );
    CREATE TABLE IF NOT EXISTS platform_posts (
      id TEXT PRIMARY KEY,
      person TEXT NOT NULL,
      fields TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      is_deleted INTEGER NOT NULL DEFAULT 0
    );
    CREATE TABLE IF NOT EXISTS platform_reactions (
      post TEXT NOT NULL,
      person TEXT NOT NULL,
      value TEXT NOT NULL,
      reacted_at INTEGER NOT NULL,
      PRIMARY KEY (post, person)
    );
    CREATE TABLE IF NOT EXISTS platform_notifications (
      id TEXT PRIMARY KEY,
      person TEXT NOT NULL,
      fields TEXT NOT NULL,
      is_read INTEGER NOT NULL DEFAULT 0,
      created_at INTEGER NOT NULL
    );
    CREATE TABLE IF NOT EXISTS platform_push (
      endpoint TEXT PRIMARY KEY,
      person TEXT,
      subscription TEXT NOT NULL
    );
  `);
}
