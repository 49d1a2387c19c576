import type { SegmentedCodeGroup } from "../browser/snapshot/verification-hints.ts";
import { found, numbered } from "./found.ts";
import { groupBy } from "./group-by.ts";
import { readAccountSignals } from "./signed-in/read-account-signals.ts";
import { tidy } from "./texts.ts";
import { findAll, isShown } from "./tree.ts";

/** What a page says of its own state. */
export interface PageSigns {
  alerts: string[];
  /** The headings of the part in view, and the tab that is open. */
  sections: string[];
  /** The error that a development server shows over its page. */
  devError: string;
  codeGroups: SegmentedCodeGroup[];
  /** Texts that tell who is signed in. */
  accountSignals: string[];
  isChallenge: boolean;
  /** A field wants to know, beside others, whether a person is there. */
  hasOpenTurnstile: boolean;
}

const mostGone = 2;
const alertPlaces = [
  "[role=alert]", "[role=status]", "[aria-live=assertive]", ".alert", ".toast", ".error", ".error-message", ".field-error",
  ".invalid-feedback", ".form-error", ".snackbar", ".notice", ".flash",
].join();

/** All that this page has told so far. */
const told = new Set<string>();

/** What the page has told only for a while: whoever presses something there has read it. */
export function goneAlerts(): string[] {
  const shown = textOf(document.body);
  return [...told].filter((text) => !shown.includes(text)).slice(-mostGone);
}

/** To be called after `numberElements`. */
export function readSigns(): PageSigns {
  const alerts = new Set(findAlerts().map(textOf).filter((text) => text.length > 1 && text.length <= 300));
  for (const text of alerts) told.add(text);
  const answer = findAll("[name=cf-turnstile-response]")[0] as HTMLInputElement | undefined;
  return {
    alerts: [...alerts].slice(0, 6),
    sections: readSections(),
    devError: readDevError(),
    codeGroups: findCodeGroups(),
    // Only the site itself tells that.
    accountSignals: window === top ? [...new Set(readAccountSignals().signals.map(tidy))].slice(0, 6) : [],
    isChallenge: findAll("#challenge-running, #challenge-form, #cf-challenge-running, #challenge-error-text, #px-captcha").some(isShown),
    hasOpenTurnstile: !answer?.value && findAll(".cf-turnstile, iframe[src*='challenges.cloudflare.com'], [name=cf-turnstile-response]").length > 0,
  };
}

/** What the page shows of them now. */
export function findAlerts(): Element[] {
  const shown = findAll(alertPlaces).filter((element) => isShown(element) && !isOnlyReadAloud(element));
  const states = shown.filter((element) => element.matches("[role=status]"));
  return shown.filter((element) => !states.includes(element) || !isLabel(element, states));
}

/** Such as the name of what the mouse is over. */
function isOnlyReadAloud(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect();
  return Math.min(width, height) <= 1;
}

/** "Published" and "Draft" beside the entries of a list are states as well. */
function isLabel(state: Element, states: readonly Element[]): boolean {
  return states.some((other) => other !== state && other.localName === state.localName && other.className === state.className);
}

export function textOf(element: Element): string {
  return ((element as HTMLElement).innerText ?? "").replace(/\s+/g, " ").trim();
}

export function readSections(): string[] {
  const tabs = found.usable.filter((element) => element.getAttribute("role") === "tab" && element.getAttribute("aria-selected") === "true");
  const headings = findAll("h1, h2, h3, [role=heading]").filter((heading) => {
    const { top, bottom, height } = heading.getBoundingClientRect();
    return height > 0 && bottom > 0 && top < innerHeight && isShown(heading);
  });
  return [...tabs, ...headings].map(textOf).filter(Boolean).slice(0, 6).map((text) => text.slice(0, 80));
}

function readDevError(): string {
  const vite = findAll("vite-error-overlay")[0]?.shadowRoot?.querySelector(".message, .window");
  const next = findAll("nextjs-portal")[0]?.shadowRoot?.querySelector("[data-nextjs-dialog], [role=dialog]");
  const webpack = (findAll("#webpack-dev-server-client-overlay")[0] as HTMLIFrameElement | undefined)?.contentDocument?.body;
  const text = [vite, next, webpack].map((part) => part?.textContent?.replace(/\s+/g, " ").trim()).find(Boolean) ?? "";
  return text.slice(0, 500);
}

/** Fields that take one digit each. */
function findCodeGroups(): SegmentedCodeGroup[] {
  const digits = found.usable.filter((element) => element.localName === "input" && (element as HTMLInputElement).maxLength === 1) as HTMLInputElement[];
  const groups = groupBy(digits, (field): Node => field.closest("form, fieldset, [role=group], [role=dialog]") ?? document);
  const ids = new Map([...numbered()].map(([id, element]) => [element, id]));
  return [...groups.values()].filter((fields) => fields.length >= 4).map((fields) => ({
    slotCount: fields.length,
    firstVyraId: ids.get(fields[0] as Element) ?? "",
    lastVyraId: ids.get(fields.at(-1) as Element) ?? "",
    filledCount: fields.filter(({ value }) => value).length,
    // The code itself is nobody's business.
    currentPattern: fields.map(({ value }) => (value ? "•" : "_")).join(""),
  }));
}
