/*
 * Turns a single-call `ask` into a function that takes a GraphQL query and gives its data, along
 * with the fields that were withheld. Each answer is sorted into one of four cases: key refused,
 * throttled, told, or failed. Told answers and final errors leave the loop, the rest lead to
 * another round. The key is shared by all queries of one `graphqlOf`, so a renewal serves the
 * later ones too, while waits and failures are counted anew for each query.
 */
import { z } from "zod";
import { reasonOf } from "#common/text/reason-of.ts";
import { TooMuchAsked, type Ask } from "../ask-service.ts";
import type { ServiceRequest } from "../service-request.ts";
import { withoutKey } from "../without-key.ts";

/**
 * Odd details are dropped by `catch` instead of spoiling the whole answer. Parsing fails only
 * where the reply is no object, or its `data` is neither an object nor null.
 */
const answerSchema = z.object({
  /** In place of an answer. */
  message: z.string().optional().catch(undefined),
  data: z.record(z.string(), z.unknown()).nullish(),
  errors: z.array(z.object({
    message: z.string().catch("The service gave no reason."),
    path: z.array(z.union([z.string(), z.number()])).optional().catch(undefined),
    extensions: z.object({ code: z.string().optional().catch(undefined) }).optional().catch(undefined),
  })).catch([]).default([]),
  extensions: z.object({
    cost: z.object({
      requestedQueryCost: z.number(),
      throttleStatus: z.object({ maximumAvailable: z.number(), currentlyAvailable: z.number(), restoreRate: z.number().positive() }),
    }).optional().catch(undefined),
  }).optional().catch(undefined),
});

export interface GraphqlAnswer {
  data: Readonly<Record<string, unknown>>;
  /** Fields that weren't told, by the way that leads to them, and why. */
  withheld: { path: string[]; reason: string }[];
}
export type AskGraphql = (query: string) => Promise<GraphqlAnswer>;

/** The service doesn't know the key, or no longer. */
export class SignInRequired extends Error {}

const tries = 4;
const usualPauseMs = 3000;
/** While others ask the same service with the owner's account, it may take long. */
const longestThrottleMs = 5 * 60_000;

/** Asks as fast as the service allows, and once more where it had trouble: all this only reads. */
export function graphqlOf({ name, address, headers, key: firstKey, renewKey, ask, pause }: {
  name: string; address: URL; headers: ServiceRequest["headers"]; key: string; ask: Ask; pause: (ms: number) => Promise<void>;
  /** Gives the same where it can't be renewed. */
  renewKey: () => Promise<string>;
}): AskGraphql {
  let key = firstKey;
  // Built anew for each attempt, so that a renewed `key` gets into the header. `authorization`
  // stands last, and no given header can replace it.
  const request = (query: string): ServiceRequest => ({
    address, method: "POST", headers: { accept: "application/json", "content-type": "application/json", "user-agent": "studio", ...headers, authorization: `Bearer ${key}` }, body: JSON.stringify({ query }), onlyReads: true,
  });
  return async (query) => {
    let throttledMs = 0;
    let failures = 0;
    let isRenewed = false;
    let hasBeenSlow = false;
    for (;;) {
      const answered = await ask(name, request(query)).catch((error: unknown) => {
        // The first time, null leads to the same query once more. The second time the error goes
        // to the caller, who can ask for less.
        if (error instanceof TooMuchAsked) return hasBeenSlow ? Promise.reject(error) : null;
        return { status: 0, data: reasonOf(error) };
      });
      if (!answered) {
        hasBeenSlow = true;
        continue;
      }
      const { status, data } = answered;
      const answer = answerSchema.safeParse(withoutKey(data, key)).data;
      if (status === 401 || answer?.errors.some(({ extensions }) => extensions?.code === "UNAUTHENTICATED")) {
        // After one renewal a second refusal skips `renewKey`, so `key` still equals `before` and
        // the next check ends the query, just as for a key that came back unchanged.
        const before = key;
        if (!isRenewed) key = await renewKey();
        if (key === before) throw new SignInRequired(`${name} doesn't accept the saved key.`);
        isRenewed = true;
        continue;
      }
      const isThrottled = status === 429 || answer?.errors.some(({ extensions }) => extensions?.code === "THROTTLED");
      if (isThrottled) {
        const waitMs = untilAllowed(answer?.extensions?.cost);
        // Added before the wait, so a pause that would pass the limit isn't begun. At 3000 ms
        // each, 100 pauses make exactly 300,000 and are allowed, the next one throws.
        throttledMs += waitMs;
        if (throttledMs > longestThrottleMs) throw new Error(`${name} wants fewer calls for a while.`);
        await pause(waitMs);
      } else if (answer && (answer.data || answer.errors.length > 0)) {
        // An error without a path concerns the whole query, and ends it even where some data came
        // along.
        const [unplaced] = answer.errors.filter(({ path }) => !path);
        if (unplaced) throw new Error(`${name} refused this: ${unplaced.message}`);
        // Places in a list are left out of the path: `clients, nodes, 3, balance` becomes
        // `clients, nodes, balance`, the same for every entry.
        const withheld = answer.errors.map(({ path = [], message }) => ({ path: path.filter((step) => typeof step === "string"), reason: message }));
        return { data: answer.data ?? {}, withheld };
      } else {
        // A status from 400 to 499 ends it at once. Others, and calls that failed with status 0,
        // are asked again after 3, 6 and 9 seconds, and the fourth failure throws.
        failures += 1;
        const isLasting = status >= 400 && status < 500;
        const reason = answer?.message ?? (status === 0 ? String(data) : "");
        if (isLasting || failures === tries) throw new Error(reason ? `${name} says: ${reason}` : `${name} gave no answer to a question about its data (${status}).`);
        await pause(usualPauseMs * failures);
      }
    }
  };
}

/** Throws where waiting wouldn't help. */
function untilAllowed(cost: NonNullable<z.infer<typeof answerSchema>["extensions"]>["cost"]): number {
  if (!cost) return usualPauseMs;
  const { requestedQueryCost: wanted, throttleStatus: { maximumAvailable, currentlyAvailable, restoreRate } } = cost;
  if (wanted > maximumAvailable) throw new TooMuchAsked("The service gives less at once.");
  // With 600 wanted, 100 there and 50 restored a second, this waits 10,000 ms. Where enough is
  // there already the result would be zero or less, and 500 ms are waited all the same.
  return Math.max(500, Math.ceil(((wanted - currentlyAvailable) / restoreRate) * 1000));
}
