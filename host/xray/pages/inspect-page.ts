/*
 * Gathers what an open web page shows, stores and exchanges into one report, and ends with a
 * specification written from those same facts. The look script runs first because its address
 * decides whether the page can be inspected at all and gives the origin for the databases.
 * Frameworks, databases and the capture window then run side by side, and the recorded answers are
 * read only after all three have ended. Frameworks, tables and answers fall back to empty lists,
 * while a failing look script rejects the whole inspection.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { WebInspection, XRayMode } from "#common/operations/xray-operations.ts";
import { describeExchanges } from "./describe-exchanges.ts";
import { findEntities, mergeEntities } from "./find-entities.ts";
import { findRoutes, type PageLink } from "./find-routes.ts";
import { runIn, type InspectedView } from "./inspected-view.ts";
import { readDatabases } from "./read-databases.ts";
import frameworksScript from "./read-frameworks.js?raw";
import lookScript from "./read-look.js?raw";
import { writeSpecification } from "./write-specification.ts";

interface PageLook {
  url: string;
  title: string;
  look: WebInspection["designTokens"];
  links: PageLink[];
}

const pageDataPatienceMs = 3000;
const mostFrameworks = 20;

/** How a page is made. Waits for `captureWindowMs` for what else it exchanges with its back end. */
export async function inspectPage(view: InspectedView, captureWindowMs: number, mode: XRayMode): Promise<WebInspection> {
  // Started before the first script, so that the scripts' own time counts as part of the window
  // and not on top of it.
  const windowEnd = sleep(captureWindowMs);
  const { url, title, look, links } = await runIn<PageLook>(view, "agent", lookScript);
  if (!/^https?:/.test(url)) throw new Error("Open a web page first.");
  const [frameworks, tables] = await Promise.all([
    runIn<unknown>(view, "page", frameworksScript).then(knownFrameworks, () => []),
    within(pageDataPatienceMs, readDatabases(view.session, new URL(url).origin), []),
    windowEnd,
  ]);
  const apiExchanges = describeExchanges(await within(pageDataPatienceMs, view.answers.list(), []), url);
  const answered = apiExchanges.flatMap(({ pathPattern, responseFields }) => (responseFields ? findEntities(pathPattern, responseFields) : []));
  const facts = {
    mode, pageUrl: url, pageTitle: title, designTokens: look, frameworks, apiExchanges,
    erd: { entities: mergeEntities([...tables, ...answered]) },
    discoveredRoutes: findRoutes(links),
  };
  return { ...facts, cleanRoomSpecMarkdown: writeSpecification(facts) };
}

/** Among the page's own scripts, the page can answer anything: what counts are words that the script itself has. */
function knownFrameworks(answer: unknown): string[] {
  // An answer that is no list counts as empty. The filter searches the script's source for the
  // text, so "React" passes and a sentence that the page made up doesn't.
  const names: unknown[] = Array.isArray(answer) ? answer : [];
  return names.filter((name) => typeof name === "string" && frameworksScript.includes(name)).slice(0, mostFrameworks) as string[];
}

/** What the page doesn't tell in time is left out. */
function within<Result>(longestMs: number, work: Promise<Result>, otherwise: Result): Promise<Result> {
  // A rejection and a timeout both give `otherwise`. The work itself isn't stopped, only no longer
  // waited for, and `ref: false` keeps the timer from holding the process open.
  return Promise.race([work.catch(() => otherwise), sleep(longestMs, otherwise, { ref: false })]);
}
