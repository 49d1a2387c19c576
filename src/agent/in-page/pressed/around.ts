import { escapePattern } from "#common/text/escape-pattern.ts";
import { goneAlerts } from "../signs.ts";
import { parentOf } from "../tree.ts";
import { goneLines } from "./gone-lines.ts";
import { textsNear } from "./near.ts";
import { takenBefore } from "./suggestion.ts";

const [longestLine, mostHints, longestPlace, mostAddresses] = [100, 8, 4000, 5];

/** A draft that its server keeps is sent by its number alone: whom it goes to only stands there. */
export function wordsAround(part: Element, holder: Element | null): string {
  const place = holder && parentOf(holder) !== document.body ? ((parentOf(holder) as HTMLElement | null) ?? holder) : holder;
  const text = textsNear(part);
  const shown = (place as HTMLElement | null)?.innerText ?? "";
  const addresses = place && shown.length <= longestPlace ? hiddenAddresses(place, `${shown} ${text}`).join(", ") : "";
  const gone = [...new Set([...goneAlerts(), ...goneLines()])].map((line) => `(said there before, and gone: ${line})`);
  return [...gone, ...takenBefore(), text, addresses && `(behind names there: ${addresses})`].filter(Boolean).join("\n");
}

/** Of two with the name "Ana", only that tells them apart. */
function hiddenAddresses(place: Element, shown: string): string[] {
  const addresses = Array.from(place.innerHTML.matchAll(/(?<!\bvalue)="([\w.+-]+@[\w-]+\.[\w.-]+)"/g), ([, address = ""]) => address);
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
  return [...new Set([...hints.map((hint) => hint.trim()).slice(0, mostHints), ...textsNear(focus).split("\n")])].filter(Boolean).join("\n");
}
