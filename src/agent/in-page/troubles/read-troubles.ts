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
/** Pages also ask for what isn't there, or not for everybody, and that says nothing of what was sent. */
const turnedDown = (status: number) => status >= 500 || [400, 409, 412, 413, 422, 423].includes(status);
/** Big pages load more than the browser notes by itself. */
const mostEntries = 5000;

/** What tells that the page, or its server, has turned something down in the last `sinceMs`. */
export function readTroubles(sinceMs: number): Troubles {
  const alerts = [...document.querySelectorAll(alertPlaces)].filter((alert) => alert.checkVisibility({ visibilityProperty: true, opacityProperty: true }));
  const errors = alerts.filter(looksLikeError).map((alert) => ((alert as HTMLElement).innerText ?? "").replace(/\s+/g, " ").trim());
  return {
    errors: [...new Set(errors)].filter((text) => text.length > 1 && text.length <= longestAlert),
    hasWrongField: document.querySelector("[aria-invalid=true], :user-invalid") !== null,
    status: findStatus(performance.now() - sinceMs),
  };
}

function findStatus(since: number): number {
  performance.setResourceTimingBufferSize(mostEntries);
  // The page itself may be the answer to a form.
  const [page] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  if (page && since <= 0 && page.responseStatus >= 400) return page.responseStatus;
  const asked = performance.getEntriesByType("resource") as PerformanceResourceTiming[];
  const answers = new Map<string, number>();
  for (const { name, startTime, initiatorType, responseStatus } of asked) {
    const isOwn = URL.parse(name)?.host === location.host;
    // What has worked at the second try has worked.
    if (isOwn && startTime >= since && /^(?:fetch|xmlhttprequest)$/.test(initiatorType)) answers.set(name, responseStatus);
  }
  return [...answers.values()].find(turnedDown) ?? 0;
}
