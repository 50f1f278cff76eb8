/**
 * How the tables of files that users have become those that the definitions describe. A file counts the steps that it
 * has taken, so one that was published is never changed or removed: what is new comes below it.
 *
 *     // 1: Whether a message has been edited; its column is defined with `default: 0`, too
 *     [`ALTER TABLE Messages ADD COLUMN edited INTEGER NOT NULL DEFAULT 0`],
 *
 * New tables and indexes need none: they are created where they are missing, after the steps.
 */
export const STEPS: readonly (readonly string[])[] = []
