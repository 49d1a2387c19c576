interface SentRequest {
  method: string;
  url: string;
  body: string;
}

/** A request taken apart: requests to other places, or with other text that has no fields, are never alike. */
export interface RequestParts {
  place: string;
  fields: unknown;
}

export function partsOf({ method, url, body }: SentRequest): RequestParts {
  const { origin = "", pathname = "", searchParams = [] } = URL.parse(url) ?? {};
  const content = fieldsOf(body);
  const place = [method, origin + pathname.replace(/\/\d+(?=\/|$)/g, "/0"), content ? "" : body].join(" ");
  return { place, fields: [[...searchParams], content] };
}

function fieldsOf(body: string): object | null {
  try {
    const content: unknown = JSON.parse(body);
    return typeof content === "object" ? content : null;
  } catch {
    return /^[^=\s]+=/.test(body) ? [...new URLSearchParams(body)] : null;
  }
}

/** Whether fields are the same, but for other numbers and for something where nothing stood. */
export function areAlike(now: unknown, before: unknown): boolean {
  if (before === "" || before === null) return typeof now !== "object" || now === null;
  if (typeof before !== "object" || typeof now !== "object" || now === null) return now === before || (isNumber(now) && isNumber(before));
  const names = Object.keys(now);
  return names.length === Object.keys(before).length && names.every((name) => name in before && areAlike(Reflect.get(now, name), Reflect.get(before, name)));
}

function isNumber(value: unknown): boolean {
  return /^-?\d+(?:\.\d+)?$/.test(String(value));
}
