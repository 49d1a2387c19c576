import { escapePattern } from "#common/text/escape-pattern.ts";
import { parentOf } from "../tree.ts";
import { closestOf, realButtons } from "./parts.ts";

const [longestLine, mostLines, longestPlace, mostAddresses] = [100, 15, 4000, 5];

/** A draft that its server keeps is sent by its number alone: whom it goes to only stands there. */
export function wordsAround(holder: Element | null): string {
  const place = holder && parentOf(holder) !== document.body ? ((parentOf(holder) as HTMLElement | null) ?? holder) : holder;
  const text = (place as HTMLElement | null)?.innerText ?? "";
  if (text.length > longestPlace) return "";
  const others = new Set([...(place?.querySelectorAll<HTMLElement>(`${realButtons}, label, option`) ?? [])].flatMap((part) => part.innerText?.split("\n").map((line) => line.trim()) ?? []));
  return asLines([...text.split("\n").filter((line) => !others.has(line.trim())), ...(place ? hiddenAddresses(place, text) : [])]);
}

/** Of two with the name "Ana", only that tells them apart. */
function hiddenAddresses(place: Element, shown: string): string[] {
  const addresses = Array.from(place.innerHTML.matchAll(/="([\w.+-]+@[\w-]+\.[\w.-]+)"/g), ([, address = ""]) => address);
  return [...new Set(addresses)].filter((address) => !shown.includes(address)).slice(0, mostAddresses);
}

/** As pages write them beside what they do. */
const signsOfKeys: Record<string, string> = { left: "←", right: "→", up: "↑", down: "↓", enter: "[↵⏎]", backspace: "⌫", delete: "del", escape: "esc" };

/** What the page says where a key is pressed, and wherever it names that key: no button tells what it does. */
export function wordsAroundKey(key: string, focus: Element): string {
  const name = key.trim().toLowerCase().replace("arrow", "") || "space";
  const isArrow = /^(?:left|right|up|down)$/.test(name);
  const names = [signsOfKeys[name], isArrow ? `${name} arrow|arrow ${name}` : escapePattern(name)].filter(Boolean).join("|");
  const named = new RegExp(`(?<!\\p{L})(?:${names})(?!\\p{L})`, "iu");
  const hints = document.body.innerText.split("\n").filter((line) => line.length <= longestLine && named.test(line));
  const place = closestOf(focus, "table, section, article, main, dialog, [role=dialog]") ?? document.body;
  return asLines([...hints, ...wordsAround(place).split("\n")]);
}

function asLines(lines: readonly string[]): string {
  const telling = lines.map((line) => line.trim().slice(0, longestLine)).filter((line) => /[\p{L}\p{N}]/u.test(line));
  return [...new Set(telling)].slice(0, mostLines).join("\n");
}
