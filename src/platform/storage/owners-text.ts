import type { z } from "zod";
import { StoredText } from "./stored-text.ts";

/** One of the owner's keys, for one company or project. What an earlier version kept of it in this browser alone goes along. */
export function ownersText<Value extends object>(key: string, name: string, schema: z.ZodType<Value>): StoredText<Value> {
  const text = StoredText.at(`${key}/${name}`, schema);
  const earlier = StoredText.at(`${key}_${name}`, schema);
  // Another browser may have brought its own before.
  if (earlier.value && text.write({ ...earlier.value, ...text.value })) earlier.remove();
  return text;
}
