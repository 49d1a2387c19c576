import { isRecord } from "#common/is-record.ts";
import { entriesIn } from "#common/text/entries-in.ts";
import { typedAmount } from "#common/text/typed-number.ts";
import { writtenFlag } from "#common/written-flag.ts";
import { typedPath } from "../../programs/typed-path.ts";

/** Most programs give up on a call after a minute. */
export const longestWaitSeconds = 45;

const asFlag = (given: unknown) => writtenFlag.safeParse(given).data ?? given;

/** What models write in another form than they are asked for. */
const forms: Readonly<Record<string, (given: unknown) => unknown>> = {
  folder: folderNamed,
  waitSeconds: (given) => Math.max(0, Math.min(longestWaitSeconds, typedAmount(String(given)))),
  type: (given) => (typeof given === "string" ? given.trim().toLowerCase().replace(/[\s-]+/g, "_") : given),
  choices: entriesIn,
  consoleErrors: entriesIn,
  targetRoutes: entriesIn,
  readOnly: asFlag,
  replyToBridge: asFlag,
};

/** A program's call as the tools read it. Some models also fill in every field, those that they have nothing for as well. */
export function withArgumentsAsMeant(call: unknown): unknown {
  if (Array.isArray(call)) return call.map(withArgumentsAsMeant);
  const { params } = Object(call) as { params?: { arguments?: unknown } };
  if (!isRecord(params?.arguments)) return call;
  const given = Object.entries(params.arguments)
    .filter(([name, value]) => value !== null && (value !== "" || name === "content" || name === "title"))
    .map(([name, value]) => [name, forms[name]?.(value) ?? value]);
  return { ...Object(call), params: { ...params, arguments: Object.fromEntries(given) } };
}

function folderNamed(given: unknown): unknown {
  try {
    return typeof given === "string" ? typedPath(given) : given;
  } catch {
    // An address of another computer.
    return given;
  }
}
