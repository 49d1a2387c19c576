import { reasonOf } from "#common/text/reason-of.ts";
import type { ModelAnswer, ModelRequest } from "./model-process.ts";

/** The other end of a `ModelProcess`, in the program itself. */
export function answerHost<Request, Answer>(work: (request: Request) => Promise<Answer>): void {
  // A killed host can't end it.
  process.once("disconnect", () => process.exit());
  process.on("message", async ({ id, request }: ModelRequest<Request>) => {
    const reply: ModelAnswer<Answer> = await work(request).then((answer) => ({ id, answer }), (error: unknown) => ({ id, error: reasonOf(error) }));
    // The host may be killed at this very moment.
    if (process.connected) process.send?.(reply, undefined, undefined, () => {});
  });
}
