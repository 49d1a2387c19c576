const longestModelList = 4;

const modelWords: [model: string, words: RegExp][] = [
  ["Invoice", /invoice|billing|payment/],
  ["Customer", /customer|client|lead/],
  ["PayrollRun", /payroll|employee|crew/],
  ["Job", /job|schedule|dispatch/],
  ["User", /user|auth|account|role/],
];

/** The data models that a part of the app most likely works with. */
export function guessSchemaModels(route: string, filePath: string, knownModels: readonly string[] = []): string[] {
  if (knownModels.length > 0) return knownModels.slice(0, longestModelList);
  const place = `${route} ${filePath}`.toLowerCase();
  return modelWords.flatMap(([model, words]) => (words.test(place) ? model : [])).slice(0, longestModelList);
}

/**
 * The endpoints behind a part of the app. Where the caller knows none, a page that works with data is
 * taken to have one named after its section.
 */
export function guessApiEndpoints(route: string, filePath: string, knownEndpoints: readonly string[] = []): string[] {
  if (knownEndpoints.length > 0) return [...knownEndpoints];
  const section = /^\/(?:api\/)?([\w-]+)/.exec(route)?.[1];
  return section && guessSchemaModels(route, filePath).length > 0 ? [`/api/${section}`] : [];
}
