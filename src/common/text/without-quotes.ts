/** Some models put a name between quotation marks. Those within it, as in `"Till" at the door`, are its own. */
export function withoutQuotes(name: string): string {
  return name.trim().replace(/^["'“„‘«»]([^"“”„«»]+)["'“”‘’«»]$/, "$1").trim();
}
