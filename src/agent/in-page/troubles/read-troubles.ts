import { looksLikeError } from "./looks-like-error.ts";

export interface Troubles {
  /** What the page shows as an error, each in one line. */
  errors: string[];
  /** A field shows that what stands in it won't do. */
  hasWrongField: boolean;
  /** How the page's server has answered what the page has sent, where it turned that down; 0 for none. */
  status: number;
}

const alertPlaces = [
  "[role=alert]", "[role=alertdialog]", "[aria-live=assertive]", ".alert", ".toast", ".error", ".error-message", ".field-error",
  ".invalid-feedback", ".form-error", ".snackbar", ".notice", ".flash", "[data-sonner-toast]",
].join();
const longestAlert = 300;
const turnedDown = (status: number) => status >= 500 || [400, 409, 412, 413, 422, 423].includes(status);
/** Big pages load more than the browser notes by itself. */
const mostEntries = 5000;

/** What tells that the page, or its server, has turned something down in the last `sinceMs`. `sentTo`: the addresses that it was sent to. */
export function readTroubles(sinceMs: number, sentTo: readonly string[]): Troubles {
  const alerts = [...document.querySelectorAll(alertPlaces)].filter((alert) => alert.checkVisibility({ visibilityProperty: true, opacityProperty: true }));
  const errors = alerts.filter(looksLikeError).map((alert) => ((alert as HTMLElement).innerText ?? "").replace(/\s+/g, " ").trim());
  return {
    errors: [...new Set(errors)].filter((text) => text.length > 1 && text.length <= longestAlert),
    hasWrongField: document.querySelector("[aria-invalid=true], :user-invalid") !== null,
    status: findStatus(performance.now() - sinceMs, sentTo),
  };
}

function findStatus(since: number, sentTo: readonly string[]): number {
  performance.setResourceTimingBufferSize(mostEntries);
  // The page itself may be the answer to a form.
  const [page] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  if (page && since <= 0 && page.responseStatus >= 400) return page.responseStatus;
  const asked = performance.getEntriesByType("resource") as PerformanceResourceTiming[];
  const answers = new Map<string, number>();
  // What has worked at the second try has worked. And pages also ask for what isn't there, or count something, which says nothing of the step.
  for (const { name, startTime, responseStatus } of asked) if (startTime >= since && sentTo.includes(name)) answers.set(name, responseStatus);
  return [...answers.values()].find(turnedDown) ?? 0;
}
