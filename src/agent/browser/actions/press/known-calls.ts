import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { isRecord } from "#common/is-record.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import { contentsOf } from "#common/net/request-contents.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { keepReadingName, knowsReadingName } from "./known-readings.ts";

/** An application that takes all at one place, and is told by a name what to do: {"method": "model.party.read", "params": […]}, as JSON-RPC has it. */
interface Call {
  place: string;
  /** Without what it is done to: "read". */
  name: string;
}

/** Null for any other request. */
export function callIn({ url, body, page }: Pick<HeldRequest, "url" | "body" | "page">): Call | null {
  const called = hasSameAccounts(url, page) ? calledIn(contentsOf(body)) : null;
  const { host = "", pathname = "" } = URL.parse(url) ?? {};
  if (!called) return null;
  // Some say the same in the path as well: "/call_kw/res.partner/read".
  const path = pathname.split("/").filter((part) => !called.names.includes(part)).join("/");
  return { place: `${host}${path}`, name: called.names[0]?.split(/[./:]/).at(-1) ?? "" };
}

/** With the other names beside it, such as that of the kind of record. Of calls within each other, the innermost says what is done. */
function calledIn(content: unknown): { names: string[] } | null {
  if (!isRecord(content) || typeof content["method"] !== "string") return null;
  const inner = calledIn(content["params"]);
  if (inner) return inner;
  const isCall = ["params", "args"].some((name) => typeof content[name] === "object");
  const beside = Object.values(content).filter((value) => typeof value === "string");
  return isCall ? { names: [content["method"], ...beside] } : null;
}

const longestName = 60;

/** `names`: by which a look says that such an application only reads, whatever stands before them; "on_change*" for all that begin so. */
export function keepReadingCalls(requests: readonly HeldRequest[], names: readonly string[]): void {
  const places = new Set(requests.flatMap((request) => callIn(request)?.place ?? []));
  const plain = names.filter((name) => /^\w{3,}\*?$/.test(name) && name.length <= longestName);
  for (const place of places) for (const name of plain) keepReadingName(`${place} calls ${name}`);
}

/** Whether a request calls what only reads. A search for what nobody has looked at is judged as any other text. */
export function callsReading(request: HeldRequest): boolean {
  const call = callIn(request);
  if (!call || soundsLikeDeed(`http://page/${call.name}`)) return false;
  const beginnings = Array.from({ length: call.name.length - 2 }, (_, index) => `${call.name.slice(0, index + 3)}*`);
  return [call.name, ...beginnings].some((name) => knowsReadingName(`${call.place} calls ${name}`));
}
