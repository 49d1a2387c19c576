import { isSame } from "#common/stored/merge-copies.ts";
import { settingsSchema, type AppSettings } from "./app-settings.ts";
import { defaultSettings } from "./default-settings.ts";
import { replaceSecrets, secretsIn, withoutSecrets } from "./secret-fields.ts";
import type { StoredFields } from "./stored-fields.ts";

/** They say what is open on one computer, or belongs to it. */
const ofOneComputer: readonly string[] = [
  "providers", "isAwaitingSecrets", "hasCompletedOnboarding", "activeProjectPath", "activeProjectTargetUrl", "selectedMicId", "selectedVoiceURI",
];

/** For a file. Providers and keys come back with the recovery kit. */
export function settingsForFile(settings: AppSettings): Omit<AppSettings, "providers"> {
  const { providers: _, ...others } = withoutSecrets(settings);
  return others;
}

/**
 * Of the settings in a file those that are other than here: `free` ones nobody has chosen here yet. `unanswered` are those of an
 * owner who has passed over the first questions.
 */
export function compareSettings(saved: StoredFields, here: AppSettings, unanswered = defaultSettings): { free: StoredFields; chosen: StoredFields } {
  const readable = new Map<string, unknown>();
  for (const [name, schema] of Object.entries(settingsSchema.shape)) {
    const { success, data } = schema.safeParse(saved[name]);
    if (success && data !== undefined && !ofOneComputer.includes(name)) readable.set(name, data);
  }
  const provider = here.providers[readable.get("activeProvider") as AppSettings["activeProvider"]];
  // Nobody would answer any more.
  if (here.activeProvider !== defaultSettings.activeProvider && readable.get("activeProvider") !== "local" && !provider?.apiKey) {
    for (const name of ["activeProvider", "activeModel"]) readable.delete(name);
  }
  const [current, ...initial] = [here, defaultSettings, unanswered].map(settingsForFile) as StoredFields[];
  const others = [...readable].filter(([name, value]) => !isSame(value, current?.[name]));
  const isFree = ([name]: [string, unknown]) => initial.some((settings) => isSame(current?.[name], settings[name]));
  return { free: Object.fromEntries(others.filter(isFree)), chosen: Object.fromEntries(others.filter((field) => !isFree(field))) };
}

/** Keys that are here stay, for a file has none. */
export function withSavedSettings(here: AppSettings, fields: StoredFields): AppSettings {
  const secrets = secretsIn(here);
  return replaceSecrets({ ...here, ...fields }, (place, secret) => secrets[place] ?? secret);
}
