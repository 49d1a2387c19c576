import { inPlace } from "#common/guards/programs/commands-in.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";

export const pattern = /(\*+|\?|\[[^\]/]+\]|\{[^{}]*,[^{}]*\})/;
export const unset = /\$(?:\w+|\{\w+\})/g;
/** More of them could keep the search busy for minutes. */
const mostPatterns = 6;

/** With what lies in a folder that it means. `isAnywhere`: by the mere name, as "find" looks for it. */
export function filesMeantBy(word: string, folder: string, names: readonly string[], isAnywhere = false): string[] {
  const set = word.replace(unset, "");
  const parts = inPlace(folder, set).split(pattern);
  if (set === "" || parts.length > 2 * mostPatterns + 1) return [];
  const any = (sign: string) => {
    if (sign.startsWith("{")) return `(?:${sign.slice(1, -1).split(",").map(escapePattern).join("|")})`;
    return sign.startsWith("*") ? "[^/]*" : "[^/]";
  };
  const path = parts.map((part, place) => (place % 2 === 0 ? escapePattern(part) : any(part))).join("");
  const whole = new RegExp(`^${isAnywhere ? "(?:.*/)?" : ""}${path}${path === "" ? "" : "(?:/|$)"}`);
  // A pattern finds no hidden file by itself.
  return names.filter((name) => !name.startsWith("..") && whole.test(name) && !(/^[*?]/.test(parts[1] ?? "") && parts[0] === "" && name.startsWith(".")));
}
