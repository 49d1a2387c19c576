/*
 * Builds a script that, run in a page, gives back one bounded picture of its state: load times,
 * layout, unlabeled controls, broken images, error overlays, slow requests and storage keys.
 * Console logs, exceptions and network calls are not gathered here but read from the global
 * `__vyraDevTools`, so something else must have filled it beforehand. The function that runs in
 * the page keeps its helpers inside itself and reaches for nothing of this module but types.
 */
import type { PageRecords } from "#common/operations/page-records.ts";
import { toPageScript } from "#platform/page-script/to-page-script.ts";

export interface DevToolsDiagnostic extends PageRecords {
  /** Whether anybody has recorded what the page has run into since it was loaded. */
  isRecorded: boolean;
  url: string;
  title: string;
  /**
   * 0 if there is no navigation entry or the event has not ended yet.
   */
  domContentLoadedMs: number;
  loadCompleteMs: number;
  jsHeapMemory: string;
  totalDomNodes: number;
  /**
   * Eight pixels are let through: at a width of 1000, content of 1008 does not count and 1009
   * does.
   */
  hasHorizontalOverflow: boolean;
  unlabeledButtons: number;
  /**
   * Only images that finished loading without a width; those still on their way are left out.
   */
  brokenImages: string[];
  /** What a development server shows over a broken page. */
  overlayText: string;
  /**
   * The last ten that took over 500 ms, not the ten slowest.
   */
  slowResources: string[];
  /**
   * Names only, at most 25; the values stay in the page.
   */
  localKeys: string[];
  sessionKeys: string[];
}

export function buildDevToolsDiagnosticScript(): string {
  return toPageScript(diagnosePage, []);
}

/** Runs in the page. */
function diagnosePage(): DevToolsDiagnostic {
  const world = globalThis as { __vyraDevTools?: PageRecords };
  // The empty defaults let the report go through without a recorder; `isRecorded` then tells
  // "nothing happened" from "nobody looked".
  const { consoleLogs = [], exceptions = [], networkCalls = [] } = world.__vyraDevTools ?? {};
  const [arrival] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  const { memory } = performance as { memory?: { usedJSHeapSize: number; jsHeapSizeLimit: number } };
  const toMegabytes = (bytes: number) => `${Math.round(bytes / 1_048_576)} MB`;
  const isUnlabeled = (element: HTMLElement) =>
    !element.innerText?.trim() && !element.getAttribute("aria-label") && !element.getAttribute("aria-labelledby") && !element.title
    && !element.querySelector("img[alt]:not([alt='']), svg > title, [aria-label]");
  const vite = document.querySelector("vite-error-overlay");
  // Every page of Next has this portal while it is built; only a dialog in it is an error.
  const next = document.querySelector("nextjs-portal")?.shadowRoot?.querySelector("[data-nextjs-dialog], [role=dialog]");
  const webpack = document.querySelector<HTMLIFrameElement>("#webpack-dev-server-client-overlay");
  // The order decides, as the first part with text wins. A host's own text does not include its
  // shadow root, so the elements in there are asked one by one, without styles, whose CSS would
  // otherwise pass for the error.
  const overlayParts = [vite, ...(vite?.shadowRoot?.querySelectorAll(":not(style)") ?? []), next, webpack?.contentDocument?.body];
  // `find(Boolean)` also skips empty texts, so an overlay that is there but cannot be read, such
  // as a frame whose document is null, ends at the general message.
  const overlayText = overlayParts.map((part) => (part as HTMLElement | null | undefined)?.innerText?.trim()).find(Boolean) ?? (vite || next || webpack ? "Framework Error Overlay Active" : "");
  const resources = performance.getEntriesByType("resource") as PerformanceResourceTiming[];
  const keysOf = (name: "localStorage" | "sessionStorage") => {
    try {
      return Object.keys(globalThis[name]).slice(0, 25);
    } catch {
      // The page may not keep anything.
      return [];
    }
  };

  return {
    isRecorded: world.__vyraDevTools !== undefined,
    url: location.href,
    title: document.title,
    domContentLoadedMs: Math.round(arrival?.domContentLoadedEventEnd ?? 0),
    loadCompleteMs: Math.round(arrival?.loadEventEnd ?? 0),
    jsHeapMemory: memory ? `${toMegabytes(memory.usedJSHeapSize)} / ${toMegabytes(memory.jsHeapSizeLimit)}` : "N/A",
    totalDomNodes: document.querySelectorAll("*").length,
    hasHorizontalOverflow: document.documentElement.scrollWidth > innerWidth + 8,
    unlabeledButtons: [...document.querySelectorAll<HTMLElement>("button, a[href]")].filter(isUnlabeled).length,
    brokenImages: [...document.querySelectorAll("img")]
      .filter((image) => image.complete && image.naturalWidth === 0)
      .slice(0, 12)
      .map((image) => (image.src || image.alt || "broken-img").slice(0, 300)),
    overlayText: overlayText.slice(0, 500),
    consoleLogs: consoleLogs.slice(-20),
    exceptions: exceptions.slice(-20),
    networkCalls: networkCalls.slice(-25),
    slowResources: resources
      .filter(({ duration }) => duration > 500)
      .slice(-10)
      .map(({ initiatorType, name, duration }) => `${initiatorType.toUpperCase()}: ${name.slice(0, 100)} (${Math.round(duration)}ms)`),
    localKeys: keysOf("localStorage"),
    sessionKeys: keysOf("sessionStorage"),
  };
}
