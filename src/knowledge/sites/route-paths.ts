/**
 * Brings addresses into one form, so that those which differ only in a record's number, a visit's
 * details or the order of their parameters become the same text. Both exported functions send the
 * path through mapSegments, read the query with uniqueParameters and join the two in withQuery.
 * They differ in what they let through: canonicalizeRoutePath accepts loosely written routes and
 * keeps only the listed keys, while canonicalizeUrlTemplate needs a full address, drops the listed
 * keys and hides most values.
 */
const uuidSegment = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
/**
 * A single digit stays, as in "/step/2"; "/users/42" becomes "/users/:id".
 */
const numberSegment = /^\d{2,}$/;
const hexSegment = /^[0-9a-f]{24,}$/i;

/** Keys that choose what a page shows. */
const routeKeys = new Set(["tab", "subtab", "view", "section", "panel", "mode", "step", "status", "type"]);
/** Keys that tell where a visitor came from, or who he is. */
const ignoredKeys = new Set([
  "utm_source", "utm_medium", "utm_campaign", "utm_term", "utm_content", "gclid", "fbclid", "msclkid", "_ga", "_gl", "mc_cid", "mc_eid",
  "ref", "referrer", "source", "session", "sessionid", "sid", "token", "access_token", "id_token", "code", "state", "nonce",
  "t", "ts", "timestamp", "_", "cb", "v",
]);
const tellingValue = /^(?:true|false|enabled|disabled|overview|credentials|billing|keys|settings|all|active)$/i;

/** One form for a route of an app under development, however a prompt writes it: "/users/:id?tab=billing". */
export function canonicalizeRoutePath(route: string): string {
  const written = route.trim();
  if (!written) return "";
  const address = /^https?:\/\//i.test(written) ? written : `http://localhost${written.startsWith("/") ? "" : "/"}${written}`;
  // A port such as 99999 can't be parsed. The text is then kept as written, without its fragment
  // and closing slashes.
  if (!URL.canParse(address)) return written.replace(/#.*$/s, "").replace(/\/+$/, "") || "/";
  const url = new URL(address);
  const path = mapSegments(url.pathname, (segment) => {
    if (uuidSegment.test(segment)) return ":uuid";
    return numberSegment.test(segment) ? ":id" : segment;
  });
  // "?Tab=Billing&id=7" leaves "tab=billing".
  const pairs = uniqueParameters(url)
    .filter(({ name, value }) => routeKeys.has(name) && value !== "")
    .map(({ name, value }) => `${name}=${encodeURIComponent(value.toLowerCase())}`);
  return withQuery(path, pairs);
}

/** The address without what belongs to one visit or record: "/users/:id?team=:id". */
export function canonicalizeUrlTemplate(address: string): string {
  const written = address.trim();
  if (!URL.canParse(written)) return "/";
  const url = new URL(written);
  const path = mapSegments(url.pathname, (segment) => {
    if (uuidSegment.test(segment)) return ":uuid";
    return hexSegment.test(segment) || numberSegment.test(segment) ? ":id" : segment;
  });
  // "?Team=7&active=TRUE" gives "Team=:id" and "active=true": the key keeps its case, and only the
  // listed values are shown.
  const pairs = uniqueParameters(url)
    .filter(({ name, value }) => !ignoredKeys.has(name) && value !== "")
    .map(({ key, value }) => `${encodeURIComponent(key)}=${tellingValue.test(value) ? value.toLowerCase() : ":id"}`);
  // The first four in the address's own order are chosen before withQuery sorts them.
  return withQuery(path, pairs.slice(0, 4));
}

function mapSegments(path: string, change: (segment: string) => string): string {
  // The empty segment before the first slash matches no pattern, so the slash survives the join.
  // "/" itself is stripped to nothing and put back.
  return path.split("/").map(change).join("/").replace(/\/+$/, "") || "/";
}

/** The first of each key, whatever its case. */
function uniqueParameters(url: URL): { key: string; name: string; value: string }[] {
  const parameters = new Map<string, { key: string; name: string; value: string }>();
  for (const [key, value] of url.searchParams) {
    const name = key.trim().toLowerCase();
    // An empty value takes its key too, so a later one doesn't replace it.
    if (name && !parameters.has(name)) parameters.set(name, { key, name, value: value.trim() });
  }
  return [...parameters.values()];
}

function withQuery(path: string, pairs: readonly string[]): string {
  return pairs.length > 0 ? `${path}?${pairs.toSorted().join("&")}` : path;
}
