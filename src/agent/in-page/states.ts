import { drawnTick } from "./drawn-ticks.ts";
import { hasCursor } from "./fields.ts";
import { found } from "./found.ts";
import { kindOf } from "./kinds.ts";
import { describe } from "./names.ts";
import { sentOtherwise } from "./pressed/parts.ts";
import { isSecret } from "./secrets.ts";
import { tidy } from "./texts.ts";

const longestChoice = 12;
const longestValue = 300;

/** What stands beside an element's name: its value, and what can be done with it. */
export function statesOf(element: Element): string[] {
  const control = element.localName === "label" ? ((element as HTMLLabelElement).control ?? element) : element;
  const states = [valueOf(control)];
  for (const name of ["checked", "selected", "pressed", "expanded", "invalid", "required"]) {
    if (control.getAttribute(`aria-${name}`) === "true") states.push(`(${name})`);
  }
  if (control.getAttribute("aria-checked") === "false" && /^(?:switch|checkbox)$/.test(kindOf(control))) states.push("(not checked)");
  const isTicked = drawnTick(control);
  if (isTicked !== undefined) states.push(isTicked ? "(checked)" : "(not checked)");
  if (hasCursor(control)) states.push("(has the cursor)");
  if (control.getAttribute("aria-expanded") === "false" || control.matches("details:not([open]) > summary")) states.push("(closed)");
  const { disabled, readOnly } = control as HTMLInputElement;
  if (disabled || control.getAttribute("aria-disabled") === "true" || control.closest("[inert]")) states.push("(disabled)");
  else if (readOnly || control.getAttribute("aria-readonly") === "true") states.push("(read only)");
  return states.filter(Boolean);
}

/** "" for nothing that its name doesn't say. */
function valueOf(control: Element): string {
  const { type, value, checked } = control as HTMLInputElement;
  if (control.localName === "select") return describeChoice(control as HTMLSelectElement);
  if (type === "checkbox" || type === "radio") return checked ? "(checked)" : "(not checked)";
  if (isSecret(control)) return value ? "(filled)" : "(empty)";
  const kind = kindOf(control);
  if (!/^(?:textbox|searchbox|combobox|spinbutton|slider|file field)$/.test(kind)) return "";
  const shown = kind === "combobox" || (control as HTMLElement).isContentEditable ? (control as HTMLElement).innerText : "";
  const written = value || shown || control.getAttribute("aria-valuetext") || control.getAttribute("aria-valuenow") || "";
  return tidy(written) && tidy(written) !== describe(control).label ? `= "${shortened(written, isLong(control))}"` : "";
}

function describeChoice({ options, selectedOptions }: HTMLSelectElement): string {
  const choices = [...options].slice(0, longestChoice).map((option) => `"${tidy(option.text)}"`);
  const more = options.length > longestChoice ? ` and ${options.length - longestChoice} more` : "";
  const chosen = [...selectedOptions].slice(0, longestChoice).map((option) => `"${tidy(option.text)}"`);
  return `= ${chosen.join(" + ") || '""'} of ${choices.join(", ")}${more}`;
}

/** Whoever writes it anew needs its line breaks. */
function isLong(control: Element): boolean {
  return control.localName === "textarea" || (control as HTMLElement).isContentEditable;
}

/** With its end, which may be a signature or the part of an address that matters. */
function shortened(value: string, hasLines: boolean): string {
  const text = hasLines ? value.trim().split("\n").map((line) => line.replace(/\s+/g, " ").trimEnd()).join("\\n") : value.replace(/\s+/g, " ").trim();
  return text.length > longestValue ? `${text.slice(0, longestValue / 2)} […] ${text.slice(-longestValue / 2)}` : text;
}

/** Where an element leads to, when it stands in a menu of the page. */
export interface Route {
  path: string;
  isTab: boolean;
  isActive: boolean;
}

export function routeOf(element: Element, label: string): Route | undefined {
  const isTab = element.getAttribute("role") === "tab";
  const isLink = element.localName === "a" && element.closest("nav, header, aside, [role=navigation], [role=menubar]") !== null;
  const target = isLink ? URL.parse((element as HTMLAnchorElement).href, location.href) : null;
  // Others write a mail or run a script, as the commands of many a menu do: "#".
  const isPage = target !== null && /^https?:$/.test(target.protocol) && !/#!?$/.test(element.getAttribute("href") ?? "") && !element.matches(sentOtherwise);
  if (!label || (!isTab && !isPage)) return undefined;
  const path = isPage ? `${target.host === location.host ? "" : target.host}${target.pathname}${target.search}${target.hash}`.slice(0, 120) : "";
  const isActive = [element, found.wrappers.get(element)].some((part) => {
    return /^(?:true|page|step|location)$/.test(part?.getAttribute("aria-selected") ?? part?.getAttribute("aria-current") ?? "");
  });
  return { path, isTab, isActive };
}
