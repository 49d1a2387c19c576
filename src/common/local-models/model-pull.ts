/*
 * Turns the lines of a model download into progress reports and one final outcome. They are read
 * in order until one holds an error or says "success". A stream that ends with neither counts as
 * broken off, and whatever is thrown on the way becomes a failed outcome.
 */
import { z } from "zod";
import { reasonOf } from "../text/reason-of.ts";
import type { ModelSetupProgress } from "../operations/local-model-operations.ts";
import type { Outcome } from "../operations/operation-types.ts";

const pullLineSchema = z.object({
  status: z.string().optional(),
  completed: z.number().optional(),
  total: z.number().optional(),
  error: z.string().optional(),
});

/** Reads the lines with which Ollama answers a pull, to their end. Never rejects. */
export async function followModelPull(
  modelId: string,
  lines: AsyncIterable<unknown>,
  onProgress: (progress: ModelSetupProgress) => void,
): Promise<Outcome> {
  try {
    for await (const line of lines) {
      // A line that doesn't fit the schema has no data and is passed over without ending the
      // download.
      const { error, status, completed, total } = pullLineSchema.safeParse(line).data ?? {};
      if (error) return { ok: false, error };
      if (status === "success") return { ok: true };
      // A total of 0 would divide by zero, while 0 completed is a fair start.
      if (completed !== undefined && total) {
        const share = completed / total;
        const sizes = `${inGb(completed)} GB / ${inGb(total)} GB (${Math.round(share * 100)}%)`;
        // Half gives 57 and the whole 99.
        report(15 + 84 * share, `${status || "Downloading"} (${modelId}): ${sizes}`);
      } else if (status) {
        report(20, `${status} (${modelId})...`);
      }
    }
    return { ok: false, error: "The download broke off. Try again: it goes on from where it was." };
  } catch (error) {
    return { ok: false, error: reasonOf(error) };
  }

  function report(percent: number, detail: string): void {
    onProgress({ modelId, step: "pulling_model", percent: Math.round(percent), detail });
  }
}

function inGb(bytes: number): string {
  return (bytes / 1024 ** 3).toFixed(2);
}
