import type { WebInspection } from "#common/operations/xray-operations.ts";
import { shorten } from "#common/text/shorten.ts";
import { someNames } from "#common/text/some-names.ts";
import type { PageSurfaceSnapshot } from "./page-surface-probe.ts";
import type { XRayFeature } from "./xray-proposal.ts";

const mostEntities = 8;
const mostNames = 8;

/** What the like of an inspected page could have. Nothing of it is a text that may stand for somebody's record. */
export function featuresOfPage(page: WebInspection, surface: PageSurfaceSnapshot | null): XRayFeature[] {
  const { erd, apiExchanges, discoveredRoutes } = page;
  const columns = surface?.tableColumns ?? [];
  const view = viewOf(page);
  return [
    columns.length > 0 && feature(`screen_${view}`, `Page: ${view}`, "screens", `Columns: ${someNames(columns, mostNames)}`),
    ...erd.entities.slice(0, mostEntities).map(({ name, fields }) => {
      return feature(`data_${name}`, `Data: ${name}`, "data_model", `Fields: ${someNames(Object.keys(fields), mostNames) || "unknown"}`);
    }),
    apiExchanges.length > 0 && feature(
      "back_end", "Requests to the server", "api_ipc", someNames(apiExchanges.map(({ method, pathPattern }) => `${method} ${pathPattern}`), mostNames),
    ),
    feature("navigation", "Navigation", "routes_flows", discoveredRoutes.length > 0 ? `Pages: ${someNames(discoveredRoutes, mostNames)}` : "The page itself"),
  ].filter((some) => some !== false);
}

/** What a page is made of, without its colours and measures, and without its address, which may name a customer. */
export function findingsOfPage({ frameworks, erd, apiExchanges, discoveredRoutes }: WebInspection): string[] {
  const entities = erd.entities.map(({ name, fields }) => `${name} (${someNames(Object.keys(fields), mostNames)})`);
  const requests = apiExchanges.map(({ method, pathPattern, statusCode }) => `${method} ${pathPattern} → ${statusCode}`);
  return [
    frameworks.length > 0 && `Made with: ${frameworks.join(", ")}`,
    entities.length > 0 && `Data: ${entities.slice(0, 12).join("; ")}`,
    requests.length > 0 && `Requests: ${requests.slice(0, 12).join("; ")}`,
    discoveredRoutes.length > 0 && `Pages it leads to: ${discoveredRoutes.slice(0, 20).join(", ")}`,
  ].filter((line) => line !== false);
}

/** How a page looks, for whoever may take that over. */
export function lookOfPage({ colors, fonts, fontSizes, radii, shadows, spacings }: WebInspection["designTokens"]): string[] {
  const groups = { Colours: colors, Fonts: fonts, "Font sizes": fontSizes, Radii: radii, Shadows: shadows, Spacings: spacings };
  return Object.entries(groups).filter(([, values]) => values.length > 0).map(([name, values]) => `${name}: ${values.slice(0, 12).join(" | ")}`);
}

/** What the app itself calls the view of a page: "orders" for "/orders/ana-smith", whose last word is a customer's. */
export function viewOf({ pageUrl, discoveredRoutes }: Pick<WebInspection, "pageUrl" | "discoveredRoutes">): string {
  const ownWords = new Set(discoveredRoutes.flatMap((route) => route.split("/")));
  const words = URL.parse(pageUrl)?.pathname.split("/") ?? [];
  return words.findLast((word) => word && ownWords.has(word)) ?? "start";
}

function feature(id: string, label: string, category: string, description: string): XRayFeature {
  return { id: `feat_${id}`, label: shorten(label, 80), category, description: shorten(description, 200), selectedByDefault: true };
}
