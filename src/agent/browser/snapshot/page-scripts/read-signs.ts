/*
 * Gathers short notes on the state of the page: messages, headings in view, a development error,
 * boxes for a code, account names and challenges. It changes nothing and works from two results
 * left on the global object, the usable elements and the map of numbered ones, so both must be
 * there first. Missing ones count as empty, which leaves tabs, codes and accounts out instead of
 * failing. Everything else is asked of the document directly, and the lists are shortened only in
 * the returned object.
 */
import type { SegmentedCodeGroup } from "../verification-hints.ts";
import type { PageWorld } from "./page-world.ts";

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

/** Runs in the page after `numberElements`. */
export function readSigns(): PageSigns {
  const { daravorKit: kit, daravorUsable: usable = [], __vyraElementMap: map = new Map<string, Element>() } = globalThis as PageWorld;
  // The method is taken from the prototype because a picture or form named "querySelectorAll"
  // would hide the document's own. It doesn't look into shadow roots, so the overlays below open
  // theirs themselves.
  const all = (selector: string) => [...(Reflect.get(Document.prototype, "querySelectorAll", document) as Document["querySelectorAll"]).call(document, selector)];
  const textOf = (element: Element) => ((element as HTMLElement).innerText ?? "").replace(/\s+/g, " ").trim();
  const isSeen = (element: Element) => element.checkVisibility({ visibilityProperty: true, opacityProperty: true });

  const alertPlaces = [
    "[role=alert]", "[role=status]", "[aria-live=assertive]", ".alert", ".toast", ".error", ".error-message", ".field-error",
    ".invalid-feedback", ".form-error", ".snackbar", ".notice", ".flash",
  ].join();
  // The set drops a message that matches twice, as when an alert and its only child both match.
  // Texts over 300 characters are left out whole, not cut, since they are more likely parts of a
  // page than messages.
  const alerts = new Set(all(alertPlaces).filter(isSeen).map(textOf).filter((text) => text.length > 1 && text.length <= 300));

  const tabs = usable.filter((element) => element.getAttribute("role") === "tab" && element.getAttribute("aria-selected") === "true");
  const headings = all("h1, h2, h3, [role=heading]").filter((heading) => {
    const { top, bottom, height } = heading.getBoundingClientRect();
    // One pixel in view is enough: with a height of 40 and a top of -39, the bottom is 1 and the
    // heading counts.
    return height > 0 && bottom > 0 && top < innerHeight && isSeen(heading);
  });

  const vite = all("vite-error-overlay")[0]?.shadowRoot?.querySelector(".message, .window");
  const next = all("nextjs-portal")[0]?.shadowRoot?.querySelector("[data-nextjs-dialog], [role=dialog]");
  const webpack = (all("#webpack-dev-server-client-overlay")[0] as HTMLIFrameElement | undefined)?.contentDocument?.body;
  // The first overlay with any text wins, in the order of the array. A missing overlay, or a frame
  // whose document can't be reached, gives undefined and is passed over.
  const devError = [vite, next, webpack].map((part) => part?.textContent?.replace(/\s+/g, " ").trim()).find(Boolean) ?? "";

  const ids = new Map([...map].map(([id, element]) => [element, id]));
  const digits = usable.filter((element) => element.localName === "input" && (element as HTMLInputElement).maxLength === 1) as HTMLInputElement[];
  const groups = new Map<Node, HTMLInputElement[]>();
  for (const field of digits) {
    // Boxes with no such part around them share the document as their key, so loose ones still
    // come together as one group.
    const group = field.closest("form, fieldset, [role=group], [role=dialog]") ?? document;
    groups.set(group, [...(groups.get(group) ?? []), field]);
  }
  // Fewer than four boxes aren't taken for a code. Six boxes with the first two filled give a
  // slotCount of 6, a filledCount of 2 and the pattern "••____".
  const codeGroups = [...groups.values()].filter((fields) => fields.length >= 4).map((fields) => ({
    slotCount: fields.length,
    firstVyraId: ids.get(fields[0] as Element) ?? "",
    lastVyraId: ids.get(fields.at(-1) as Element) ?? "",
    filledCount: fields.filter(({ value }) => value).length,
    // The code itself is nobody's business.
    currentPattern: fields.map(({ value }) => (value ? "•" : "_")).join(""),
  }));

  const accounts = usable.map((element) => element.getAttribute("aria-label") ?? element.getAttribute("title") ?? "");
  const accountSignals = accounts.filter((text) => /@/.test(text) && /account|signed in|profile/i.test(text)).map((text) => kit?.tidy(text) ?? "");

  // Once this field has a value, hasOpenTurnstile is false even while the widget still stands on
  // the page.
  const answer = all("[name=cf-turnstile-response]")[0] as HTMLInputElement | undefined;
  return {
    alerts: [...alerts].slice(0, 6),
    sections: [...tabs, ...headings].map(textOf).filter(Boolean).slice(0, 6).map((text) => text.slice(0, 80)),
    devError: devError.slice(0, 500),
    codeGroups,
    accountSignals: [...new Set(accountSignals)].slice(0, 6),
    isChallenge: all("#challenge-running, #challenge-form, #cf-challenge-running, #challenge-error-text, #px-captcha").some(isSeen),
    hasOpenTurnstile: !answer?.value && all(".cf-turnstile, iframe[src*='challenges.cloudflare.com'], [name=cf-turnstile-response]").length > 0,
  };
}
