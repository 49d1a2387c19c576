/*
 * Remembers by which call a kind of page reads its data. A call passes only if it goes to the
 * page's own origin, has a path that looks like data, and is a GET or a GraphQL query. What passes
 * is stripped of personal words and stored under the page's domain and route family.
 */
import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { anonymizeLearnedText } from "../sites/learned-text.ts";
import { canonicalizeUrlTemplate } from "../sites/route-paths.ts";
import { parseSiteUrl } from "../sites/site-address.ts";

/** Where the pages of a kind have their data from. */
interface ApiRecipe {
  /** Domain and route family of the page. */
  recipeId: string;
  domain: string;
  routeFamilyPattern: string;
  /** With its query. */
  endpointPath: string;
  method: "GET" | "POST";
  isGraphQlQuery: boolean;
  graphQlOperationName?: string;
  /**
   * The posted JSON without its variables; missing when it is longer than longestTemplate.
   */
  scrubbedQueryTemplate?: string;
  successCount: number;
  /** ISO */
  updatedAt: string;
}

const longestTemplate = 4000;
/**
 * Tested on the path alone, so "?file=a.csv" doesn't count. The word boundary asks for something
 * after "/api/": "/api/orders" fits, a bare "/api/" doesn't.
 */
const dataPath = /(?:\/api\/|\/graphql|\.json|\.csv)\b/i;

const recipeSchema: z.ZodType<ApiRecipe> = z.object({
  recipeId: z.string(),
  domain: z.string(),
  routeFamilyPattern: z.string(),
  endpointPath: z.string(),
  method: z.enum(["GET", "POST"]),
  isGraphQlQuery: z.boolean(),
  graphQlOperationName: z.string().optional(),
  scrubbedQueryTemplate: z.string().optional(),
  successCount: z.number(),
  updatedAt: z.string(),
});
const apiRecipeStore = storedRecord<Record<string, ApiRecipe>>({
  key: "vyra_site_api_recipes_v1",
  schema: entriesByName(recipeSchema),
  initial: {},
});

/** Keeps a call by which a page reads its data; null for any other call. */
export function captureApiRecipe({ pageUrl, requestUrl, method = "GET", postBody = "" }: {
  pageUrl: string;
  requestUrl: string;
  method?: string;
  postBody?: string;
}): ApiRecipe | null {
  const { domain, routeFamilyPattern } = parseSiteUrl(pageUrl);
  // A relative address is resolved against the page. Null if that fails, and then the comparison
  // of origins below refuses it.
  const request = requestUrl && URL.canParse(requestUrl, pageUrl) ? new URL(requestUrl, pageUrl) : null;
  if (domain === "unknown" || request?.origin !== new URL(pageUrl).origin || !dataPath.test(request.pathname)) return null;
  // An empty object means there is nothing to add, null that the call is refused; the spread into
  // the recipe depends on that difference.
  const query = method === "POST" ? readGraphQlQuery(request.href, postBody.trim()) : {};
  if (!query || (method !== "GET" && method !== "POST")) return null;
  // There is one recipe for each kind of page: a later call replaces the earlier one and carries
  // its count on.
  const recipeId = `${domain}::${routeFamilyPattern}`;
  const recipe: ApiRecipe = {
    recipeId, domain, routeFamilyPattern, method,
    // Without what was sought.
    endpointPath: anonymizeLearnedText(canonicalizeUrlTemplate(request.href)),
    isGraphQlQuery: method === "POST",
    ...query,
    successCount: (apiRecipeStore.getState()[recipeId]?.successCount ?? 0) + 1,
    updatedAt: new Date().toISOString(),
  };
  apiRecipeStore.update((recipes) => ({ ...recipes, [recipeId]: recipe }));
  return recipe;
}

export function forgetApiRecipes(): void {
  apiRecipeStore.update(() => ({}));
}

/** Null for whatever changes something. */
function readGraphQlQuery(address: string, body: string): Pick<ApiRecipe, "graphQlOperationName" | "scrubbedQueryTemplate"> | null {
  // Looks at the raw body, variables included, before any parsing. Whatever isn't clearly a query
  // is refused.
  if (!/graphql/i.test(address) || /\bmutation\b/i.test(body) || !/\bquery\b/i.test(body)) return null;
  try {
    // Variables hold what was sought, so they are left out. A body that isn't JSON throws here and
    // ends as null.
    const { variables: _, ...template } = JSON.parse(body) as Record<string, unknown>;
    const { query, operationName } = template;
    // Needed besides the raw check: in a body with "\nmutation", the escape's "n" stands right
    // before the word, so no word boundary is found until the text is parsed.
    if (typeof query === "string" && /mutation/i.test(query)) return null;
    const scrubbedQueryTemplate = anonymizeLearnedText(JSON.stringify(template));
    return {
      ...(typeof operationName === "string" && { graphQlOperationName: anonymizeLearnedText(operationName) }),
      // Half a query asks for nothing.
      ...(scrubbedQueryTemplate.length <= longestTemplate && { scrubbedQueryTemplate }),
    };
  } catch {
    return null;
  }
}
