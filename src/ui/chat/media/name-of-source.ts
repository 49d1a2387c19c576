import { readBridgeAddress } from "#platform/bridge-address.ts";

/** What a piece of media is called where nobody gave it a title: its file name, else the host it comes from. */
export function nameOfSource(source: string): string {
  if (/^(?:data|blob):/i.test(source)) return "";
  const bridged = readBridgeAddress(source)?.searchParams;
  const [place = ""] = (bridged?.get("path") ?? bridged?.get("url") ?? source).trim().split(/[?#]/, 1);
  const name = place.split(/[\\/]/).findLast(Boolean) ?? "";
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
