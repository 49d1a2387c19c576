import { hostOf, parseWebAddress } from "./address.ts";

/** Equal for addresses that open the same page, however they are written; "" for what is no web page. */
export function normalizeUrlForComparison(address: string): string {
  const parsed = parseWebAddress(address);
  if (!parsed) return "";
  const port = parsed.port && `:${parsed.port}`;
  return `https://${hostOf(parsed).replace(/^www\./, "")}${port}${pathOf(parsed)}${parsed.search}${parsed.hash}`;
}

/** Whether one host and port gives both. */
export function isSameServer(one: string, other: string): boolean {
  const [server, ...others] = [one, other].map((address) => {
    const parsed = parseWebAddress(address);
    return parsed && `${hostOf(parsed).replace(/^www\./, "")}:${parsed.port}`;
  });
  return server !== null && others[0] === server;
}

/** Without slashes at its end; "/" for the root. */
export function pathOf({ pathname }: URL): string {
  return pathname.replace(/(?<!\/)\/+$/, "") || "/";
}
