export interface ApiFirstChoice {
  mode: "api_first" | "browser_fallback";
  addonId: string | null;
  /** The id of an endpoint. */
  preferredAction: string | null;
  reason: "no_executable_schema" | "missing_vault_credential" | "executable_schema_with_vault_credential";
}

/** The first that fits the task and has an endpoint decides. */
const actions: [wish: RegExp, endpoint: string][] = [
  [/enable|activate|turn on/, "enable"],
  [/create|new|generate|add|setup|set up/, "create"],
  [/list|check|existing|inspect/, "list"],
];

/** Whether a task on a site goes through the site's API, where one is known and may be used, or through the browser. */
export function chooseApiFirstOrBrowser({
  executableAddonId,
  executableEndpoints,
  hasVaultCredential,
  userPrompt,
  currentUrl,
}: {
  executableAddonId?: string | null;
  executableEndpoints: readonly { id: string }[];
  hasVaultCredential: boolean;
  userPrompt: string;
  currentUrl: string;
}): ApiFirstChoice {
  const [firstEndpoint] = executableEndpoints;
  if (!executableAddonId || !firstEndpoint) {
    return { mode: "browser_fallback", addonId: null, preferredAction: null, reason: "no_executable_schema" };
  }
  if (!hasVaultCredential) {
    return { mode: "browser_fallback", addonId: executableAddonId, preferredAction: null, reason: "missing_vault_credential" };
  }
  const task = `${userPrompt} ${currentUrl}`.toLowerCase();
  const fitting = actions
    .filter(([wish]) => wish.test(task))
    .map(([, name]) => executableEndpoints.find(({ id }) => id.includes(name)))
    .find((endpoint) => endpoint !== undefined);
  return {
    mode: "api_first",
    addonId: executableAddonId,
    preferredAction: (fitting ?? firstEndpoint).id,
    reason: "executable_schema_with_vault_credential",
  };
}
