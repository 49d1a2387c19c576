import { z } from "zod";
import { entriesOf } from "./stored/entries.ts";

/** A list without the items that can't be read; anything else counts as empty. */
export function readableList<Item>(item: z.ZodType<Item>) {
  return entriesOf(item).catch(() => []);
}

/** A field that is left out when it can't be read. */
export function readableField<Value>(value: z.ZodType<Value>) {
  return value.optional().catch(undefined);
}

export const readableText = z.string().catch("");
export const readableNumber = z.number().catch(0);
