/**
 * Migrations of existing database files, each a list of SQL statements. Every file counts the migrations that it has
 * applied, so published ones must never be changed or removed; append new ones. For example, this adds a column that
 * has `default: 0` in its table definition:
 *
 * [`ALTER TABLE Messages ADD COLUMN edited INTEGER NOT NULL DEFAULT 0`],
 *
 * New tables and indexes need no migration: missing ones are created afterwards.
 */
export const MIGRATIONS: readonly (readonly string[])[] = []
