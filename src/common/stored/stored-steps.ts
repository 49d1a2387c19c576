import { z } from "zod";
import { isRecord } from "../is-record.ts";
import { reasonOf } from "../text/reason-of.ts";

/** As it stands in a store. */
export type StoredObject = Readonly<Record<string, unknown>>;

/**
 * What makes today's form out of an object that an older version stored, by name, such as "bots/2". One that has been
 * released never changes. They run by number with each reading, not once as those of the database: a window of the older
 * version may still be open and store more. So each leaves alone what is in its form already.
 */
export type StoredSteps = Readonly<Record<`${string}/${number}`, (stored: StoredObject) => StoredObject>>;

/** The schema, for objects that the steps have brought up to date. */
export function upToDate<Value>(steps: StoredSteps, schema: z.ZodType<Value>): z.ZodType<Value> {
  const inOrder = Object.entries(steps).toSorted(([one], [other]) => byNumber.compare(one, other));
  return z.preprocess((stored, context) => {
    if (!isRecord(stored)) return stored;
    let changed = stored;
    for (const [name, step] of inOrder) {
      try {
        changed = step(changed);
      } catch (error) {
        context.addIssue(`The step "${name}" failed: ${reasonOf(error)}`);
        return z.NEVER;
      }
    }
    return changed;
  }, schema);
}

const byNumber = new Intl.Collator("en", { numeric: true });
