import type { z } from "zod";
import { parseJson } from "#common/text/parse-json.ts";

/**
 * The texts of this window alone. They outlast its reload; where the browser forbids that, nothing does. A window that is
 * opened from this one begins with a copy.
 */
export const windowStore = {
  read(key: string): string | null {
    try {
      return sessionStorage.getItem(key);
    } catch {
      return null;
    }
  },

  /** Undefined for none, and for what the schema doesn't know. */
  readJson<Value>(key: string, schema: z.ZodType<Value>): Value | undefined {
    return schema.safeParse(parseJson(windowStore.read(key) ?? "")).data;
  },

  write(key: string, text: string): void {
    try {
      sessionStorage.setItem(key, text);
    } catch {
      // Full or forbidden.
    }
  },
};
