import { withoutChance } from "#common/text/without-chance.ts";

export interface SentRequest {
  method: string;
  url: string;
  body: string;
}

/** A request taken apart: requests to other places, or with other text that has no fields, are never alike. */
export interface RequestParts {
  place: string;
  fields: unknown;
}

export function placeOf({ method, url }: Pick<SentRequest, "method" | "url">): string {
  const { origin = "", pathname = "" } = URL.parse(url) ?? {};
  return `${method} ${origin}${pathname.split("/").map(withoutChance).join("/")}`;
}

export function partsOf(request: SentRequest): RequestParts {
  const { searchParams = [] } = URL.parse(request.url) ?? {};
  const content = fieldsOf(request.body);
  return { place: `${placeOf(request)} ${content ? "" : request.body}`, fields: [[...searchParams], content] };
}

function fieldsOf(body: string): object | null {
  try {
    const content: unknown = JSON.parse(body);
    return typeof content === "object" ? content : null;
  } catch {
    return /^[^=\s]+=/.test(body) ? [...new URLSearchParams(body)] : null;
  }
}

/** Whether fields are the same, but for chance and for something where nothing stood. */
export function areAlike(now: unknown, before: unknown): boolean {
  if (before === "" || before === null) return typeof now !== "object" || now === null;
  if (typeof before !== "object" || typeof now !== "object" || now === null) return now === before || signOf(now) === signOf(before);
  const names = Object.keys(now);
  return names.length === Object.keys(before).length && names.every((name) => name in before && areAlike(Reflect.get(now, name), Reflect.get(before, name)));
}

/** A number is one with and without a minus, and as a text. */
function signOf(value: unknown): string {
  return typeof value === "object" ? "object" : withoutChance(String(value).replace(/^-(?=\d)/, ""));
}
