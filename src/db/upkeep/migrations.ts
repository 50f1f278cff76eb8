/**
 * Migrations of existing database files. Each file counts the migrations that it has applied, so published ones must
 * never be changed or removed; append new ones.
 *
 * // 1: Whether a message has been edited; its column also needs `default: 0`
 * [`ALTER TABLE Messages ADD COLUMN edited INTEGER NOT NULL DEFAULT 0`],
 *
 * New tables and indexes need no migration: missing ones are created afterwards.
 */
export const MIGRATIONS: readonly (readonly string[])[] = []
